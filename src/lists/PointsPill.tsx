import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { IssueMark } from '@/ui/IssueMark'
import { Text } from '@/ui/Text'

/** How far a list must be scrolled before the pill with its points appears. */
export const PILL_SCROLL_OFFSET = 300

interface PointsPillProps {
  used: number
  limit: number
  /** Name of the box set, shown instead of points for a list with exactly its contents. */
  box?: string
  onPress: () => void
}

/** Keeps the points visible while a list is scrolled; a tap scrolls back to the top. */
export function PointsPill({ used, limit, box, onPress }: PointsPillProps) {
  const { accent } = useFactionTheme().faction
  const over = !box && used > limit
  const colour = over ? Palette.danger : accent
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={
        box
          ? tr('{name}. Back to the top.', { name: box })
          : tr('{used} of {pointsLimit} points. Back to the top.', { used, pointsLimit: limit })
      }
      hitSlop={8}
      onPress={onPress}
      style={[styles.pill, { borderColor: hexToRgba(colour, 0.7) }]}
      testID="points-pill"
    >
      {box ? (
        <>
          <Icon name="banner" size={14} color={accent} />
          <Text variant="label" color={accent} numberOfLines={1}>
            {box}
          </Text>
        </>
      ) : (
        <>
          <Text variant="stat" color={colour}>
            {used}
          </Text>
          <Text variant="caption" tone="secondary">
            {tr('/ {pointsLimit} pts', { pointsLimit: limit })}
          </Text>
          {over && <IssueMark severity="error" />}
          <Text variant="label" tone={over ? 'danger' : 'secondary'}>
            {over ? tr('+{v} OVER', { v: used - limit }) : tr('{v} LEFT', { v: limit - used })}
          </Text>
        </>
      )}
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'center',
    gap: Spacing.two,
    paddingHorizontal: Spacing.three,
    paddingVertical: Spacing.one + 2,
    borderWidth: 1,
    borderRadius: Radius.pill,
    backgroundColor: Palette.surfaceElevated,
  },
}))
