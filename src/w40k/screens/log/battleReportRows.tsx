/*
 * Turns a battle's full report into a flat list of rows and draws a single row of any type. A list
 * needs one level of items, so the nested rounds, groups and moves are laid out in reading order,
 * each with its own key. The row view then picks a component by the row's type. Side colours and
 * seat names come in as props, while the theme is read inside the components.
 */
import { memo } from 'react'
import { View } from 'react-native'
import type { BySide } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import type { BattleRecord } from '@/w40k/battle/records'
import {
  fullReport,
  isUndone,
  moveDetail,
  moveText,
  numberWithSign,
  pointsOfMove,
  type ReportGroup,
  type ReportMove,
  reportGroupTitle,
} from '@/w40k/battle/report/moves'

/** A row of the full report. The report is a long list that only renders the rows in view. */
export type BattleReportRow = { key: string } & (
  | { type: 'round'; round: number; empty: boolean }
  | { type: 'group'; group: ReportGroup }
  | { type: 'move'; move: ReportMove }
)

/**
 * Each round gives a heading, then each group its title followed by its moves: one round with
 * groups of 2 and 1 moves makes 1 + 2 + 3 = 6 rows. The type prefix keeps keys of different kinds
 * apart, and group keys include the round because the same group key may occur in several rounds.
 */
export const battleReportRows = (battle: BattleRecord): BattleReportRow[] =>
  fullReport(battle).rounds.flatMap(({ round, groups }) => [
    { type: 'round', key: `round-${round}`, round, empty: !groups.length } as const,
    ...groups.flatMap((group) => [
      { type: 'group', key: `group-${round}-${group.key}`, group } as const,
      ...group.moves.map((move) => ({ type: 'move', key: `move-${move.id}`, move }) as const),
    ]),
  ])

type Inks = { mine: string; theirs: string }
type Seats = { seats?: BySide<string> }

type MoveRowProps = Inks & Seats & { row: BattleReportRow }

/**
 * Memo compares props shallowly, so the two inks are passed as plain strings. Row objects are
 * compared by identity, and battleReportRows builds new ones on each call, so keep its result
 * between renders or every visible row is drawn again.
 */
export const BattleReportRowView = memo(function MoveRowView({ row, seats, ...inks }: MoveRowProps) {
  if (row.type === 'round') return <Round {...row} />
  return row.type === 'group' ? <Group {...row} {...inks} seats={seats} /> : <Move {...row} {...inks} />
})

function Round({ round, empty }: { round: number; empty: boolean }) {
  const { faction } = useFactionTheme()
  return (
    <View style={styles.round}>
      <Text variant="label" accessibilityRole="header" color={faction.accent}>
        {tr('Round {v}', { v: round })}
      </Text>
      {empty && (
        <Text variant="caption" tone="muted">
          {tr('Nothing recorded this round.')}
        </Text>
      )}
    </View>
  )
}

function Group({ group, mine, theirs, seats }: Inks & Seats & { group: ReportGroup }) {
  // Needed in the row itself, because memo stops a repaint that comes only from the parent.
  useThemeRepaint()
  const { place } = group
  // A place given as a string belongs to no player's turn, so its title falls back to the muted
  // colour.
  const turn = typeof place === 'string' ? undefined : place.turn
  const ink = turn && (turn === 'me' ? mine : theirs)
  return (
    <Text variant="label" color={ink ?? Palette.textMuted} numberOfLines={2} style={styles.group}>
      {reportGroupTitle(group, seats)}
    </Text>
  )
}

function Move({ move, mine, theirs }: Inks & { move: ReportMove }) {
  useThemeRepaint()
  const undone = isUndone(move) && styles.undone
  return (
    <View style={styles.move}>
      <View style={[styles.bar, { backgroundColor: move.side === 'me' ? mine : theirs }]} />
      <View style={styles.texts}>
        <Text variant="bodySm" numberOfLines={2} style={undone}>
          {moveText(move)}
        </Text>
        <Text variant="caption" tone="muted" numberOfLines={2}>
          {moveDetail(move)}
        </Text>
      </View>
      <Amount move={move} />
    </View>
  )
}

/**
 * Moves that carry no amount show nothing on the right. Otherwise the amount holds either vp or
 * cp, and the check for the vp key tells them apart. CP gets a sign and a colour: above 0 is
 * success, anything else danger, and an undone move is muted and struck through.
 */
function Amount({ move }: { move: ReportMove }) {
  const amount = pointsOfMove(move)
  if (!amount) return null
  if ('vp' in amount)
    return (
      <Text variant="stat" tone="accent">
        {tr('{vp} VP', amount)}
      </Text>
    )
  const undone = isUndone(move)
  const tone = amount.cp > 0 ? 'success' : 'danger'
  return (
    <Text variant="stat" tone={undone ? 'muted' : tone} style={undone && styles.undone}>
      {numberWithSign(amount.cp)}
    </Text>
  )
}

const styles = themedSheet(() => ({
  round: { gap: Spacing.one, paddingTop: Spacing.three, paddingHorizontal: Spacing.two },
  group: { paddingTop: Spacing.two, paddingHorizontal: Spacing.two },
  move: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    paddingVertical: Spacing.one,
    paddingHorizontal: Spacing.two,
  },
  bar: { width: 3, borderRadius: 2, alignSelf: 'stretch' },
  texts: { flex: 1, minWidth: 0 },
  undone: { textDecorationLine: 'line-through' },
}))
