/*
 * Shows a table with a row for each round and a row of totals, with both sides next to each other.
 * The points of a round are worked out once per session as a flat list, my cells first and the
 * opponent's after them, and the rows cut their parts out of it. `Cells` draws the headings, the
 * rounds and the totals alike, which keeps the columns in line. A tap on a round that has been
 * reached goes to the view's `showRound`.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { memoize } from '@/basics/memoize'
import type { BySide, Side } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { screenReaderLabelProps } from '@/platform/screenReaderLabelProps'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import type { BattleSession } from '@/w40k/battle/records'
import { loggedSecondaryEvents, secondaryPointsInRound } from '@/w40k/battle/rules/cards/secondaryEvents'
import { secondariesPlayed } from '@/w40k/battle/rules/formats/gameTypes'
import { cpAfterRound } from '@/w40k/battle/rules/ledger'
import { LAST_ROUND } from '@/w40k/battle/rules/positions'
import { useImmediateView } from '../deferredSections'
import { useBattleSession } from '../useSession'
import type { SectionProps, SideLook } from '../view'
import { spokenScore } from './spokenScore'

/**
 * The order is part of the layout of the cells: `at * 3` is where a side's three values start, so
 * 0 for me and 3 for the opponent.
 */
const SIDES: readonly Side[] = ['me', 'opponent']
const ROUNDS = Array.from({ length: LAST_ROUND }, (_, at) => at + 1)

/** Primary, secondary and command points of a round, one side after the other. */
const roundCells = ({ primaryByRound, secondaryEvents, cpLog }: BattleSession, round: number) =>
  SIDES.flatMap((side) => [
    primaryByRound[side][round - 1] ?? 0,
    secondaryPointsInRound(secondaryEvents, side, round),
    cpAfterRound(cpLog, side, round),
  ])

/**
 * Each round row asks for its cells separately; memoizing by session lets them share one table. It
 * also returns the same inner arrays for the same session, so a row's selector gives a stable
 * result. The logged events go into a copy, and the session stays unchanged.
 */
const cellsByRound = memoize((session: BattleSession) => {
  const counted = { ...session, secondaryEvents: loggedSecondaryEvents(session) }
  return ROUNDS.map((round) => roundCells(counted, round))
})

/** The scores of all five rounds at once. Tapping a round shows it. */
export function ScoreSheet({ view, hold }: SectionProps) {
  const { sides, round: current, showRound } = view
  // Highlight a tapped round at once. When the battle enters a new round, wait until the round's row is enabled, one
  // frame later.
  const viewed = Math.min(useImmediateView().viewed, current)
  return (
    <Panel title={tr('Score Sheet')} headerRight={<Hint />} headerRightWraps hold={hold}>
      <Head sides={sides} />
      {ROUNDS.map((round) => (
        <RoundRow
          key={round}
          round={round}
          played={round <= current}
          mine={sides.me.name}
          theirs={sides.opponent.name}
          tint={round === viewed ? sides.me.accent : undefined}
          onRound={showRound}
        />
      ))}
      <Totals sides={sides} />
    </Panel>
  )
}

const Hint = () => (
  <Text variant="caption" tone="muted">
    {tr('Tap a round to view it')}
  </Text>
)

/**
 * The headings are in the same order as the values of a side, because `Cells` drops the middle one
 * by its position.
 */
const Head = memo(function Head({ sides }: { sides: BySide<SideLook> }) {
  useThemeRepaint()
  const withCards = useBattleSession(secondariesPlayed)
  const labels = [tr('PRI'), tr('SEC'), tr('CP')]
  return (
    <View style={styles.row}>
      <Text variant="label" tone="muted" style={styles.round}>
        {tr('RD')}
      </Text>
      {SIDES.map((side) => (
        <View key={side} style={styles.side}>
          <Text variant="label" color={sides[side].accent} numberOfLines={1} style={styles.name}>
            {sides[side].name}
          </Text>
          <Cells cells={labels} withCards={withCards} muted />
        </View>
      ))}
    </View>
  )
})

interface RoundRowProps {
  round: number
  /**
   * False for rounds after the current one. Such a row shows dots, is disabled and speaks only its
   * number.
   */
  played: boolean
  /** The sides' names. */
  mine: string
  theirs: string
  /** Highlight colour, set only for the viewed round. */
  tint?: string
  onRound: (round: number) => void
}

/**
 * Takes names and a colour instead of `sides`, so that the memo can compare plain values. Viewing
 * another round then changes `tint` in just two rows, the old and the new one, as long as
 * `onRound` stays the same function.
 */
const RoundRow = memo(function RoundRow({ round, played, mine, theirs, tint, onRound }: RoundRowProps) {
  useThemeRepaint()
  const withCards = useBattleSession(secondariesPlayed)
  // Rounds count from 1 and the table from 0.
  const cells = useBattleSession((session) => cellsByRound(session)[round - 1] ?? [])
  const spoken = [mine, theirs].map((name, at) => {
    // From cells 10, 5, 2, 8, 3, 1 the opponent's slice starts at 3 and gives primary 8, secondary
    // 3 and 1 command point. The slice for me runs on to the end, but only its first three values
    // are taken.
    const [primary = 0, secondary = 0, cp = 0] = cells.slice(at * 3)
    return spokenScore(name, { primary, secondary, cp }, withCards)
  })
  // The label replaces the separate cells for a screen reader, so it has to carry both sides'
  // scores itself.
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={[tr('Round {n}', { n: round }), ...(played ? spoken : [])].join('. ')}
      accessibilityHint={tr('View round {n}', { n: round })}
      accessibilityState={{ selected: tint !== undefined, disabled: !played }}
      disabled={!played}
      onPress={() => onRound(round)}
      style={[styles.row, styles.line, tint !== undefined && { backgroundColor: hexToRgba(tint, 0.12) }]}
    >
      <Text variant="mono" tone={tint === undefined ? 'secondary' : 'accent'} style={styles.round}>
        {round}
      </Text>
      {SIDES.map((side, at) => (
        <View key={side} style={styles.side}>
          <Cells
            cells={cells.slice(at * 3, at * 3 + 3).map((cell) => (played ? cell : '·'))}
            withCards={withCards}
            muted={!played}
          />
        </View>
      ))}
    </Pressable>
  )
})

const Totals = memo(function Totals({ sides }: { sides: BySide<SideLook> }) {
  useThemeRepaint()
  // The totals come from the session's own fields for each side and aren't added up from the rows
  // above.
  const scores = useBattleSession(({ me, opponent }) => ({ me, opponent }))
  const withCards = useBattleSession(secondariesPlayed)
  return (
    <View style={[styles.row, styles.line]}>
      <Text variant="label" tone="muted" style={styles.round}>
        {tr('ALL')}
      </Text>
      {SIDES.map((side) => {
        const { primary, secondary, cp } = scores[side]
        // The three numbers are read out as one sentence with the side's name, since they mean
        // little without their headings.
        return (
          <View
            key={side}
            {...screenReaderLabelProps(spokenScore(sides[side].name, scores[side], withCards))}
            style={styles.side}
          >
            <Cells cells={[primary, secondary, cp]} withCards={withCards} />
          </View>
        )
      })}
    </View>
  )
})

interface CellsProps {
  /**
   * Three values in the order primary, secondary, command points. Text is allowed for the headings
   * and for the dots of rounds not yet played.
   */
  cells: readonly (string | number)[]
  /** Whether to show the middle cell, which has the points of the secondary cards. */
  withCards: boolean
  muted?: boolean
}

/**
 * The middle cell is skipped by its index, so callers pass all three values in either case. The
 * remaining cells share the width equally, so the headings, rounds and totals must use the same
 * `withCards` to stay aligned.
 */
const Cells = ({ cells, withCards, muted }: CellsProps) => (
  <View style={styles.cells}>
    {cells.map(
      (cell, at) =>
        (withCards || at !== 1) && (
          <Text key={at} variant="mono" tone={muted ? 'muted' : 'primary'} style={styles.cell}>
            {cell}
          </Text>
        ),
    )}
  </View>
)

/**
 * The fixed width of `round` and the equal flex of `side` line up the columns, as each row is laid
 * out on its own.
 */
const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'flex-end', gap: Spacing.two, paddingHorizontal: Spacing.one },
  line: { alignItems: 'center', minHeight: 40, borderTopWidth: 1, borderTopColor: Palette.line },
  round: { width: 30 },
  side: { flex: 1, minWidth: 0 },
  name: { textAlign: 'center' },
  cells: { flexDirection: 'row' },
  cell: { flex: 1, textAlign: 'center' },
}))
