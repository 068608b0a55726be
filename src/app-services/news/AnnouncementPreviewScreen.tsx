/*
 * Replays the announcement on demand, in preview mode, so it appears whether or not the player has
 * seen it and leaves the stored marker alone.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { Announcement } from './Announcement'

const AGAIN_MS = 60

/** Shows the newest announcement again. Not translated, since no page of the app links here. */
export function AnnouncementPreviewScreen() {
  useThemeRepaint()
  // Starts true, so the popup opens along with the screen.
  const [shown, setShown] = useState(true)
  function playAgain() {
    setShown(false)
    // The pause lets the announcement unmount first. When it mounts again, its state is new: a
    // closed dialog is open once more and the slide starts from 0. Setting both values in one go
    // would leave the old instance in place.
    setTimeout(() => setShown(true), AGAIN_MS)
  }
  return (
    <Screen>
      <ScreenHeader overline="Preview" title="Announcement" />
      <Panel accent title="Preview">
        <View style={rowStyles.roomy}>
          <Text>
            This is the announcement popup rendered against the newest release note. The app opens it on its
            own once, on HQ, when a release is news.
          </Text>
          <AccentButton title="Play it again" onPress={playAgain} />
        </View>
      </Panel>
      {shown && <Announcement preview />}
    </Screen>
  )
}
