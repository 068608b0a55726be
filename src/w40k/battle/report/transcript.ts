/*
 * Writes a battle report as plain text, from the headline through facts, matchup, scores and
 * secondaries to the move log. Each section builder returns a list of lines, and `block` adds the
 * heading or drops the section if the list is empty. The lines are joined just once, at the end,
 * so builders need not care about line breaks. Indentation shows the nesting: two spaces for an
 * entry, four for its details. The texts for a missing log and for the counts are exported as
 * well.
 */
import { formatBattleDate } from '@/battle/battleDate'
import type { Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { joinWithColon, tr } from '@/i18n/tr'
import type { BattleRecord, SecondaryEvent } from '../records'
import { secondariesPlayed } from '../rules/formats/gameTypes'
import { RESULT_META } from '../rules/results'
import {
  factionName,
  gameFacts,
  myFactionName,
  outcomeLines,
  partnerFactionName,
  playerNames,
  venueAndOrganizerLine,
} from './facts'
import {
  fullReport,
  isUndone,
  moveDetail,
  moveText,
  numberWithSign,
  pointsOfMove,
  type ReportMove,
  reportGroupTitle,
  sideName,
} from './moves'
import {
  bonusLabel,
  type SideRoundScore,
  type SideTotals,
  scoresByRound,
  secDetail,
  secondariesOf,
  secStatus,
} from './scores'

/** The whole report as plain text. It can be sent to anybody and read in any app, so its layout is fixed. */
export const reportTranscript = (battle: BattleRecord): string =>
  [
    ...headline(battle),
    ...block(tr('Game'), game(battle)),
    ...block(tr('Matchup'), matchup(battle)),
    ...block(tr('Scores by Round'), scores(battle)),
    ...block(tr('Secondaries'), secondaries(battle)),
    ...block(tr('Full Report'), moves(battle)),
    '',
    tr('Generated with Quorvel'),
  ].join('\n')

/**
 * The order matters beyond layout: `secondaries` unpacks its lists by position and expects `me`
 * first.
 */
const SIDES: readonly Side[] = ['me', 'opponent']
const vpText = (vp: number) => tr('{vp} VP', { vp })
/**
 * Drops empty strings as well as undefined parts, so no separator is left dangling.
 */
const joined = (parts: readonly (string | undefined)[], separator = ' · ') =>
  parts.filter(Boolean).join(separator)

/**
 * The empty first line separates sections. A section without lines loses its heading too.
 */
const block = (heading: string, lines: readonly string[]): string[] =>
  lines.length ? ['', heading, ...lines] : []

/**
 * Returns a list so that callers can spread it: an empty or missing value adds no line at all,
 * rather than a label with nothing after it.
 */
const fact = (indent: string, label: string, value: string | undefined): string[] =>
  value ? [indent + joinWithColon(label, value)] : []

function headline(battle: BattleRecord): string[] {
  const { me, opponent } = playerNames(battle)
  // A result without an entry in the table is worded as a draw instead of breaking the whole
  // transcript.
  const result = tr((RESULT_META[battle.result] ?? RESULT_META.draw).label)
  const place = venueAndOrganizerLine(battle)
  return [
    `${tr('Battle Report')} · ${formatBattleDate(battle.date)}`,
    `${me} ${battle.myScore} : ${battle.opponentScore} ${opponent} · ${result}`,
    ...outcomeLines(battle),
    ...(place ? [place] : []),
  ]
}

const game = (battle: BattleRecord): string[] =>
  gameFacts(battle).flatMap(({ label, value, sub }) => fact('  ', label, sub ? `${value} (${sub})` : value))

/**
 * Lists each side's name, army, detachments and disposition. What the battle itself records comes
 * first, and an attached army list fills the gaps.
 */
function matchup(battle: BattleRecord): string[] {
  const names = playerNames(battle)
  // `as const` keeps `partner` a fixed pair, so that index 0 is typed as the label and index 1 as
  // the faction id.
  const sides = {
    me: {
      list: battle.myList,
      faction: myFactionName(battle),
      detachments: battle.myDetachments,
      partner: [tr("Your partner's faction"), battle.myPartnerFactionId],
    },
    opponent: {
      list: battle.opponentList,
      faction: factionName(battle.opponentFactionId),
      detachments: battle.opponentDetachments,
      partner: [tr("Their partner's faction"), battle.opponentPartnerFactionId],
    },
  } as const
  return [
    ...(battle.doubles ? fact('  ', tr('Format'), tr('Doubles 2v2')) : []),
    ...SIDES.flatMap((side) => {
      const { list, faction, detachments, partner } = sides[side]
      const seat = sideName(side)
      const army = faction || tg(list?.factionName ?? '')
      // An empty list counts as not recorded, so the detachments of the army list are used then,
      // and an empty list if there are none.
      const played = detachments?.length ? detachments : (list?.detachments ?? [])
      // If a side has no name beyond its general one, that is written once instead of being
      // repeated after a colon.
      return [
        `  ${names[side] === seat ? seat : joinWithColon(seat, names[side])}`,
        ...fact('    ', tr('Army'), joined([side === 'me' ? tg(battle.rosterName) : '', army])),
        ...fact('    ', tr('Detachments'), joined(played.map(tg), ' / ')),
        ...fact('    ', tr('Force Disposition'), tg(list?.disposition ?? '')),
        ...(battle.doubles ? fact('    ', partner[0], partnerFactionName(partner[1])) : []),
      ]
    }),
  ]
}

/**
 * Gives two lines per round and two for the total, one for each side. Without rounds the list is
 * empty and `block` omits the section.
 */
function scores(battle: BattleRecord): string[] {
  const { rounds, totals } = scoresByRound(battle)
  if (!rounds.length) return []
  const withSecondaries = secondariesPlayed(battle)
  // Puts the sum first and its parts in brackets, for example 15 VP followed by (Primary 10 ·
  // Secondary 5).
  const line = (side: Side, points: number, items: string[]) =>
    `    ${joinWithColon(sideName(side), vpText(points))} (${items.join(' · ')})`
  const inRound = ({ primary, secondaries }: SideRoundScore) => {
    const cards = secondaries.map(({ name, points }) => `${tg(name)} ${points}`)
    // As no card scored, a 0 is written, so that the round does not look incomplete.
    const shown = cards.length ? cards : [`${tr('Secondary')} 0`]
    return [`${tr('Primary')} ${primary}`, ...(withSecondaries ? shown : [])]
  }
  const inTotal = (total: SideTotals) => {
    // An empty label means that there is no bonus to show.
    const bonus = bonusLabel(total)
    return [
      `${tr('Primary')} ${total.primary}`,
      ...(withSecondaries ? [`${tr('Secondary')} ${total.secondary}`] : []),
      ...(bonus ? [`${bonus} +${total.bonus}`] : []),
    ]
  }
  return [
    ...rounds.flatMap((round) => [
      `  ${tr('Round {v}', { v: round.round })}`,
      ...SIDES.map((side) => line(side, round[side].total, inRound(round[side]))),
    ]),
    `  ${tr('Total')}`,
    ...SIDES.map((side) => line(side, totals[side].score, inTotal(totals[side]))),
  ]
}

function secondaries(battle: BattleRecord): string[] {
  // `map` is typed as returning a list of any length, so the cast restores the pair that the two
  // entries of `SIDES` guarantee.
  const [mine, theirs] = SIDES.map((side) => secondariesOf(battle, side)) as [
    SecondaryEvent[],
    SecondaryEvent[],
  ]
  // Cards are left out if the format has no secondaries, even if some are recorded.
  if (!secondariesPlayed(battle) || !(mine.length || theirs.length)) return []
  const card = (event: SecondaryEvent) => {
    // Only scored cards begin with points; others have just their detail. A scored card without
    // recorded points counts as 0 VP.
    const points = secStatus(event) === 'scored' ? `${vpText(event.points ?? 0)} · ` : ''
    return `    ${joinWithColon(tg(event.name), points + secDetail(event))}`
  }
  // The sides are treated differently: `me` is always listed, with a placeholder if it has no
  // cards, while the opponent appears only with cards. The placeholder can therefore be seen only
  // when the opponent has some.
  return [
    `  ${sideName('me')}`,
    ...(mine.length ? mine.map(card) : [`    ${tr('No secondaries recorded.')}`]),
    ...(theirs.length ? [`  ${sideName('opponent')}`, ...theirs.map(card)] : []),
  ]
}

/** Whether the battle was entered by hand. Very old battles have no `startedOn`, and count as tracked. */
const isEntered = ({ startedOn, roundsPlayed }: BattleRecord): boolean =>
  startedOn !== undefined && roundsPlayed === undefined

const enteredText = (): string => tr('Entered by hand, so there is no move-by-move log.')

/**
 * Explains why a log is missing, which depends on how the battle came into the app: typed in
 * afterwards, or tracked before moves were kept.
 */
export const noLogText = (battle: BattleRecord): string =>
  isEntered(battle)
    ? enteredText()
    : tr(
        'This battle was recorded before the full report existed, so there is no move-by-move log for it. Battles tracked from now on keep one.',
      )

/** A shorter `noLogText`, for the collapsed report. */
export const shortNoLogText = (battle: BattleRecord): string =>
  isEntered(battle)
    ? enteredText()
    : tr('Recorded before the full report existed: no move-by-move log for this battle.')

/**
 * Reads the counts from `fullReport`, the source of the listed moves as well.
 */
export function reportCountsText(battle: BattleRecord): string {
  const { moves, stratagems, destroyed } = fullReport(battle)
  return tr('Moves {moves} · Stratagems {stratagems} · Units destroyed {destroyed}', {
    moves,
    stratagems,
    destroyed,
  })
}

function moves(battle: BattleRecord): string[] {
  const { hasLog, rounds } = fullReport(battle)
  // The explanation is itself a line, so the section keeps its heading even without a log.
  if (!hasLog) return [noLogText(battle)]
  // Each round starts with an empty line and an unindented heading. A round without groups says
  // so, which keeps the sequence of rounds complete.
  return [
    reportCountsText(battle),
    ...rounds.flatMap(({ round, groups }) => [
      '',
      tr('Round {v}', { v: round }),
      ...(groups.length
        ? groups.flatMap((group) => [`  ${reportGroupTitle(group)}`, ...group.moves.map(moveLine)])
        : [`  ${tr('Nothing recorded this round.')}`]),
    ]),
  ]
}

function moveLine(move: ReportMove): string {
  const amount = pointsOfMove(move)
  // A move without an amount leaves `told` empty. An amount of 0 is still written, because the
  // check is on the object and not on its number.
  const told =
    amount && ('vp' in amount ? vpText(amount.vp) : tr('{cost} CP', { cost: numberWithSign(amount.cp) }))
  // Undone moves stay in the transcript and are marked, so the log shows what was taken back.
  const undone = isUndone(move) ? `(${tr('undone')}) ` : ''
  const what = joined([moveText(move), moveDetail(move)])
  // After the side come the undone mark, the amount with two spaces behind it, and the text. Parts
  // that are empty leave no stray spaces.
  return `    ${joinWithColon(sideName(move.side), `${undone}${told ? `${told}  ` : ''}${what}`)}`
}
