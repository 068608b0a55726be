import { useEffect, useState } from 'react'
import { Animated, Pressable } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { nativeDriver } from '@/platform/nativeDriver'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import { rosterPatrol } from '@/w40k/lists/formats/patrolLists'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import { useRosters } from '@/w40k/lists/RostersProvider'

const FADE_MS = 160
const RISE = 8

interface PointsPillProps {
  id: string
  /** The page's head has scrolled away. */
  shown: boolean
  top: number
  onPress: () => void
}

/** Keeps the points in sight while the list is scrolled; a tap leads back to its top. */
export function PointsPill({ id, shown, top, onPress }: PointsPillProps) {
  const { accent } = useFactionTheme().faction
  const [progress] = useState(() => new Animated.Value(0))
  useEffect(() => {
    Animated.timing(progress, {
      toValue: shown ? 1 : 0,
      duration: FADE_MS,
      useNativeDriver: nativeDriver,
    }).start()
  }, [progress, shown])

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
  const translateY = progress.interpolate({ inputRange: [0, 1], outputRange: [-RISE, 0] })
  return (
    <Animated.View
      aria-hidden={!shown}
      style={[
        styles.place,
        shown ? styles.touchable : styles.untouchable,
        { top, opacity: progress, transform: [{ translateY }] },
      ]}
    >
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
            <Text variant="label" tone={over ? 'danger' : 'secondary'}>
              {over ? tr('+{v} OVER', { v: used - limit }) : tr('{v} LEFT', { v: limit - used })}
            </Text>
          </>
        )}
      </Pressable>
    </Animated.View>
  )
}

const styles = themedSheet(() => ({
  place: { position: 'absolute', left: 0, right: 0, alignItems: 'center' },
  touchable: { pointerEvents: 'box-none' },
  untouchable: { pointerEvents: 'none' },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    maxWidth: '90%',
    paddingHorizontal: Spacing.three,
    paddingVertical: Spacing.one + 2,
    borderWidth: 1,
    borderRadius: Radius.pill,
    backgroundColor: Palette.surfaceElevated,
    shadowColor: '#000000',
    shadowOpacity: 0.35,
    shadowRadius: 8,
    shadowOffset: { width: 0, height: 4 },
    elevation: 6,
  },
}))
