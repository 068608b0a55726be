import { memo } from 'react'
import { View } from 'react-native'
import { Spacing } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import { battlefieldNotes } from '@/w40k/battle/room/battlefieldNotes'
import { useChangeSetup, useSetup } from '../SetupProvider'
import { SettingClash } from './SettingClash'

/**
 * Says which settings for the table differ between the linked phones. Shown on every step, so that they are settled
 * before anybody deploys.
 */
export const BattlefieldNotes = memo(function TableNotes() {
  const change = useChangeSetup()
  const notes = battlefieldNotes(useSetup((setup) => setup))
  if (!notes.length) return null
  return (
    <View style={STACK} accessibilityLiveRegion="polite" testID="table-notes">
      {notes.map(({ text, isClash, take }) =>
        isClash ? (
          <SettingClash
            key={text}
            quiet
            text={text}
            theirs={take?.name}
            onTake={() => take && change(take.choices)}
          />
        ) : (
          <Text key={text} variant="bodySm" tone="secondary">
            {text}
          </Text>
        ),
      )}
    </View>
  )
})

const STACK = { gap: Spacing.two }
