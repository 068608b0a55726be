/*
 * Draws a battle's clock from the state in the clock store and sends each tap back there to start,
 * pause or pass it. While a side's time runs, an interval ticks the store every second; the halves
 * work out their times from the current moment whenever they render. The control sits between the
 * halves, or below them if the text is large. When disabled, the times still show and tick, but
 * nothing can be pressed.
 */
import { useEffect } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import { useLargeText } from '@/ui/useLargeText'
import { ClockLimit } from './ClockLimit'
import { type BattleClock, clockInUse, formatClock, formatCountdown, remainingNow, usedNow } from './clock'
import { passClock, pauseClock, startClock, tickClock, useBattleClock } from './clockStore'
import type { BySide, Side } from './sides'
import { flip } from './sides'

const SECOND = 1000

interface GameClockProps {
  /** The battle's `startedAt` or id. */
  battle: string
  activeTurn: Side
  /** Position in the battle. When it changes, the clock switches to the side whose turn it is. */
  at: string
  sides: BySide<{ name: string; accent: string }>
  /** Shows the times without letting the player change anything. */
  disabled?: boolean
  /**
   * Renders nothing until the clock is in use, for screens where the player has to ask for it
   * first.
   */
  hideUntilUsed?: boolean
}

/** A chess clock for both sides. Running out of time doesn't affect the game. */
export function GameClock(props: GameClockProps) {
  const { battle, activeTurn, at, sides, disabled = false, hideUntilUsed = false } = props
  useThemeRepaint()
  const clock = useBattleClock(battle, activeTurn, at)
  const isRunning = clock.running !== undefined
  // Depends on whether the clock runs, not on whose time runs, so passing it to the other side
  // keeps the same interval. Pausing or unmounting clears the interval.
  useEffect(() => {
    if (!isRunning) return
    // Ticks at once, as the interval's first tick comes only after a second.
    tickClock()
    const timer = setInterval(tickClock, SECOND)
    return () => clearInterval(timer)
  }, [isRunning])
  const isLarge = useLargeText()
  // Must stay below the hooks: React needs the same hooks in each render, also when the clock goes
  // from hidden to shown.
  if (hideUntilUsed && !clockInUse(clock)) return null
  const half = (side: Side) => <Half clock={clock} side={side} {...sides[side]} disabled={disabled} />
  const control = (
    <Control
      clock={clock}
      activeTurn={activeTurn}
      tint={clock.running && sides[clock.running].accent}
      disabled={disabled}
    />
  )
  return (
    <View style={styles.clock}>
      <View accessibilityLabel={tr('Game clock')} role="group" style={styles.row}>
        {half('me')}
        {!isLarge && control}
        {half('opponent')}
      </View>
      {isLarge && !disabled && <View style={styles.below}>{control}</View>}
      {!disabled && <ClockLimit clock={clock} />}
    </View>
  )
}

interface HalfProps {
  clock: BattleClock
  side: Side
  name: string
  accent: string
  disabled: boolean
}

/** One side's time. While the other side's time runs, a tap passes the clock to this side. */
function Half({ clock, side, name, accent, disabled }: HalfProps) {
  const now = Date.now()
  // Undefined if the clock has no limit; the half then shows the time used instead of a countdown.
  // At exactly 0 the side isn't over time yet.
  const left = remainingNow(clock, side, now)
  const over = left !== undefined && left < 0
  const runs = clock.running === side
  const figure = left === undefined ? formatClock(usedNow(clock, side, now)) : formatCountdown(left)
  const align = side === 'me' ? 'left' : 'right'
  // The running side gets its accent colour, but the figure drops it once over time, so that the
  // danger tone shows.
  const colour = runs ? accent : undefined
  const texts = (
    <>
      <Text variant="caption" tone="muted" color={colour} numberOfLines={1} style={{ textAlign: align }}>
        {name}
      </Text>
      <Text
        variant="statLg"
        tone={over ? 'danger' : 'secondary'}
        color={over ? undefined : colour}
        accessibilityLabel={
          over ? tr('{name} over time by {time}', { name, time: formatClock(-left) }) : figure
        }
        style={[styles.figure, { textAlign: align }]}
      >
        {figure}
      </Text>
    </>
  )
  // Can be pressed only while the other side's time runs. When the clock is paused, `running` is
  // undefined and equals neither side, so both halves are plain views.
  if (disabled || clock.running !== flip(side)) return <View style={styles.half}>{texts}</View>
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={tr('Pass the clock to {name}', { name })}
      onPress={() => passClock(clock.battle, side)}
      style={({ pressed }) => [
        styles.half,
        { borderColor: accent },
        pressed && { backgroundColor: hexToRgba(accent, 0.16) },
      ]}
    >
      {texts}
    </Pressable>
  )
}

interface ControlProps {
  clock: BattleClock
  activeTurn: Side
  tint?: string
  disabled: boolean
}

/**
 * The middle button, which pauses a running clock and otherwise starts it for `holder`, or for the
 * side whose turn it is if there is no holder. When disabled it is transparent and hidden from
 * screen readers, but keeps its room between the halves.
 */
function Control({ clock, activeTurn, tint, disabled }: ControlProps) {
  const { battle, running, holder, used } = clock
  // Time used by either side tells a paused clock from one that hasn't started, which decides
  // between "RESUME" and "START CLOCK".
  const started = used.me > 0 || used.opponent > 0
  const [text, label] = running
    ? [tr('PAUSE'), tr('Pause the game clock')]
    : started
      ? [tr('RESUME'), tr('Resume the game clock')]
      : [tr('START CLOCK'), tr('Start the game clock')]
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      aria-hidden={disabled}
      disabled={disabled}
      hitSlop={6}
      onPress={() => (running ? pauseClock(battle) : startClock(battle, holder ?? activeTurn))}
      style={[styles.control, tint !== undefined && { borderColor: tint }, disabled && styles.gone]}
    >
      <Text variant="label" tone="muted" color={tint}>
        {text}
      </Text>
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  clock: { gap: Spacing.one },
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  half: {
    flex: 1,
    minWidth: 0,
    paddingHorizontal: Spacing.two,
    paddingVertical: Spacing.one,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.line,
  },
  below: { alignItems: 'center' },
  figure: { fontVariant: ['tabular-nums'] },
  control: {
    paddingHorizontal: Spacing.two + 2,
    paddingVertical: Spacing.two,
    borderWidth: 1,
    borderRadius: Radius.pill,
    borderColor: Palette.lineStrong,
  },
  gone: { opacity: 0 },
}))
