import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { IssueMark } from '@/ui/IssueMark'
import { Text } from '@/ui/Text'
import { rosterPatrol } from '@/w40k/lists/formats/patrolLists'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import { useRosters } from '@/w40k/lists/RostersProvider'

/** Keeps the points in sight below a list that is scrolled; a tap leads back to its top. */
export function PointsPill({ id, onPress }: { id: string; onPress: () => void }) {
  const { accent } = useFactionTheme().faction
  const { used, limit, box } = useRosters((state) => {
    const roster = state.getRoster(id)
    return {
      used: roster ? rosterPoints(roster) : 0,
      limit: roster?.pointsLimit ?? 0,
      box: roster && rosterPatrol(roster)?.name,
    }
  })
  const over = !box && used > limit
  const colour = over ? Palette.danger : accent
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={
        box
          ? tr('{name}. Back to the top.', { name: tg(box) })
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
            {tg(box)}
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
