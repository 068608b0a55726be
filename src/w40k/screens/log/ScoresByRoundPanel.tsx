/*
 * Draws a table of points with a column for each side and a row for each round, closed by a row of
 * totals. `scoresByRound` supplies both the rounds and the totals, so nothing is added up here.
 * Whether the game was played with secondaries is decided once and passed to every cell, which
 * keeps the rounds and the totals in step. All the points are printed through `Line`, except the
 * final score, which has larger type.
 */
import { View } from 'react-native'
import type { BySide, Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import type { BattleRecord } from '@/w40k/battle/records'
import { sideName } from '@/w40k/battle/report/moves'
import { bonusLabel, type SideRoundScore, type SideTotals, scoresByRound } from '@/w40k/battle/report/scores'
import { secondariesPlayed } from '@/w40k/battle/rules/formats/gameTypes'
import { sideColours } from './sideColours'

/**
 * The heading, the rounds and the totals all go through this array, so a side keeps the same
 * column from top to bottom.
 */
const SIDES: readonly Side[] = ['me', 'opponent']

export interface ReportPanelProps {
  battle: BattleRecord
  /** Names of the two sides, for a reader who played on neither. */
  seats?: BySide<string>
}

/** The points of each round and their totals. Hidden for a game without rounds. */
export function ScoresByRoundPanel({ battle, seats }: ReportPanelProps) {
  useThemeRepaint()
  const { rounds, totals } = scoresByRound(battle)
  if (!rounds.length) return null
  const { inks } = sideColours(battle)
  // If false, the cells leave out secondaries altogether. If true, a side that scored none in a
  // round still gets a line with 0.
  const withSecondaries = secondariesPlayed(battle)
  // The heading names a side from `seats` if there is an entry for it, and otherwise with
  // `sideName`, which is worded for the player's own log.
  return (
    <Panel title={tr('Scores by Round')}>
      <View style={[styles.row, styles.edge]}>
        <Text variant="label" tone="muted" numberOfLines={1} adjustsFontSizeToFit style={styles.number}>
          {tr('RND')}
        </Text>
        {SIDES.map((side) => (
          <Text key={side} variant="label" color={inks[side]} numberOfLines={1} style={styles.side}>
            {seats?.[side] ?? sideName(side)}
          </Text>
        ))}
      </View>
      {rounds.map((round) => (
        <View key={round.round} style={styles.row}>
          <Text variant="stat" tone="muted" style={styles.number}>
            {round.round}
          </Text>
          {SIDES.map((side) => (
            <RoundCell key={side} score={round[side]} ink={inks[side]} withSecondaries={withSecondaries} />
          ))}
        </View>
      ))}
      <View style={[styles.row, styles.edge]}>
        <Text variant="label" tone="muted" numberOfLines={1} adjustsFontSizeToFit style={styles.number}>
          {tr('TOT')}
        </Text>
        {SIDES.map((side) => (
          <TotalCell key={side} totals={totals[side]} ink={inks[side]} withSecondaries={withSecondaries} />
        ))}
      </View>
    </Panel>
  )
}

interface CellProps {
  ink: string
  withSecondaries: boolean
}

/**
 * Lists each secondary under its own name instead of a sum. With 10 primary points and two
 * secondaries worth 5 and 3, the cell has three lines: 10, 5 and 3. With no secondaries it has
 * two: 10 and a muted 0. The secondaries are keyed by position, so the same name may occur twice
 * in a round.
 */
function RoundCell({ score, ink, withSecondaries }: CellProps & { score: SideRoundScore }) {
  const { primary, secondaries } = score
  return (
    <View style={styles.side}>
      <Line label={tr('Primary')} value={primary} ink={ink} />
      {withSecondaries && !secondaries.length && (
        <Line label={tr('Secondary')} value={0} ink={Palette.textMuted} />
      )}
      {withSecondaries &&
        secondaries.map(({ name, points }, at) => (
          <Line key={at} card label={tg(name)} value={points} ink={ink} />
        ))}
    </View>
  )
}

/**
 * Here the secondaries are one sum, unlike in the rounds. The bonus line appears only if
 * `bonusLabel` returns a label, and a bonus of 10 is written as "+10". The last line prints
 * `totals.score` as it was given.
 */
function TotalCell({ totals, ink, withSecondaries }: CellProps & { totals: SideTotals }) {
  const bonus = bonusLabel(totals)
  return (
    <View style={styles.side}>
      <Line label={tr('Primary')} value={totals.primary} ink={ink} />
      {withSecondaries && <Line label={tr('Secondary')} value={totals.secondary} ink={ink} />}
      {bonus && <Line label={bonus} value={`+${totals.bonus}`} ink={ink} />}
      <View style={styles.line}>
        <Text variant="label" tone="muted" style={styles.label}>
          {tr('TOTAL')}
        </Text>
        <Text variant="statLg" color={ink}>
          {totals.score}
        </Text>
      </View>
    </View>
  )
}

interface LineProps {
  label: string
  /**
   * A string is for values that are already formatted, such as a bonus with its plus sign.
   */
  value: number | string
  ink: string
  /**
   * Set for a secondary that is shown by name, which gets a different text tone from fixed labels
   * such as "Primary".
   */
  card?: boolean
}

const Line = ({ label, value, ink, card }: LineProps) => (
  <View style={styles.line}>
    <Text variant="caption" tone={card ? 'secondary' : 'muted'} numberOfLines={2} style={styles.label}>
      {label}
    </Text>
    <Text variant="stat" color={ink}>
      {value}
    </Text>
  </View>
)

/**
 * `number` has the same fixed width in each row and the two `side` columns share the rest equally,
 * which lines up the table without a grid. `edge` has to come after `row` in a style array, since
 * the later border colour wins.
 */
const styles = themedSheet(() => ({
  row: {
    flexDirection: 'row',
    gap: Spacing.three,
    paddingVertical: Spacing.one,
    borderBottomWidth: 1,
    borderColor: Palette.line,
  },
  edge: { borderColor: Palette.lineStrong },
  number: { width: 32 },
  side: { flex: 1, minWidth: 0 },
  line: { flexDirection: 'row', alignItems: 'center', gap: Spacing.one },
  // `minWidth: 0` keeps a single long word from pushing the points out of the panel.
  label: { flex: 1, minWidth: 0 },
}))
