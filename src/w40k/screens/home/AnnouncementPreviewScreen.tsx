import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'

/** Shows the announcement dialog again, once there is one. Its own texts stay English: no page links to it. */
export function AnnouncementPreviewScreen() {
  useThemeRepaint()
  return (
    <Screen>
      <ScreenHeader overline="Preview" title="Announcement" />
      <Panel accent title="Preview">
        <Text>
          This is the announcement popup rendered against the newest release note. The app opens it on its own
          once, on HQ, when a release is news.
        </Text>
      </Panel>
    </Screen>
  )
}
