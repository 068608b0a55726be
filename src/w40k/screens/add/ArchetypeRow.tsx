/*
 * Draws the catalog row of a character that has to be built first. Unlike a unit's row it adds
 * nothing to the list: the whole row is one button that leads to another page, handing over the
 * roster's ID and the archetype.
 */
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import type { ArchetypeRow as Row } from './addRows'

/** Row that opens the page on which the character is built. */
export function ArchetypeRow({ row, rosterId }: { row: Row; rosterId: string }) {
  const { accent } = useFactionTheme().faction
  const wayTo = useWayToPage()
  const { archetype, name, points } = row
  // The props from `wayTo` are spread before `style` and `testID`, so the row's own values win if
  // both set them. Anything placed above the spread can be overridden by it.
  return (
    <Pressable
      accessibilityRole="button"
      {...wayTo('roster/crucible', { id: rosterId, archetype })}
      style={({ pressed }) => [styles.row, pressed && { backgroundColor: Palette.surfaceHigh }]}
      testID={`archetype-${archetype}`}
    >
      <View style={styles.texts}>
        <Text variant="subheading" numberOfLines={2}>
          {tg(name)}
        </Text>
        <Text variant="caption" tone="secondary">
          {tr('Build this character')}
        </Text>
      </View>
      <Text variant="stat" tone="secondary">
        {points}
      </Text>
      <Icon name="chevron-right" size={18} color={accent} />
    </Pressable>
  )
}

/**
 * `texts` takes the free width and may shrink, so a long name wraps while points and arrow stay
 * visible.
 */
const styles = themedSheet(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    marginBottom: Spacing.two,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.md,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surface,
  },
  texts: { flex: 1, minWidth: 0 },
}))
