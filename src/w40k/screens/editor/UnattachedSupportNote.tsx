import { memo } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { trn } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { IssueMark } from '@/ui/IssueMark'
import { Text } from '@/ui/Text'
import type { Roster } from '@/w40k/lists/records'
import { unattachedSupports } from '@/w40k/lists/rules/attachment/attachment'

/** Warns about Support units that aren't attached yet, as they can't fight alone. */
export const UnattachedSupportNote = memo(function UnattachedSupportNote({ roster }: { roster: Roster }) {
  useThemeRepaint()
  const loose = unattachedSupports(roster).map(({ name }) => tg(name))
  if (!loose.length) return null
  return (
    <View style={styles.box}>
      <IssueMark severity="error" />
      <View style={styles.texts}>
        <Text variant="subheading" tone="danger">
          {trn(loose.length, '{n} Support unit isn’t attached', '{n} Support units aren’t attached')}
        </Text>
        <Text variant="caption" tone="secondary">
          {trn(
            loose.length,
            '{names} is in your list but not joined to anything. Support units can’t fight alone, so attach it to an eligible unit before you play. Tap it and choose a unit under “Attach to Unit”.',
            '{names} are in your list but not joined to anything. Support units can’t fight alone, so attach them to an eligible unit before you play. Tap one and choose a unit under “Attach to Unit”.',
            { names: loose.join(', ') },
          )}
        </Text>
      </View>
    </View>
  )
})

const styles = themedSheet(() => ({
  box: {
    flexDirection: 'row',
    gap: Spacing.two,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: hexToRgba(Palette.danger, 0.5),
    backgroundColor: hexToRgba(Palette.danger, 0.1),
  },
  texts: { flex: 1, gap: Spacing.one },
}))
