import { tr } from '@/i18n/tr'
import { isOrganizerRow, organizerRoundNumbers } from './league'
import type { Pairing } from './records'

// Results that players type in: which game they belong to, what a report does, and the texts about it.

export const HAND_SCORE_MAX = 100

/** The scores of a game, the reporting player's first. */
export interface ReportedScores {
  mine: number
  theirs: number
}

type Game = Pick<Pairing, 'p1' | 'p2' | 'organizerRuled' | 'p1Report' | 'p2Report'>

/** Null for a bye, and for a game between other players. */
export function opponentIn({ p1, p2 }: Pick<Pairing, 'p1' | 'p2'>, player: string): string | null {
  if (player === p1) return p2
  return player === p2 ? p1 : null
}

/** The report of the player ("mine") or the opponent ("theirs"), as seen by the player. */
export function reportBy(game: Game, player: string, side: 'mine' | 'theirs'): ReportedScores | undefined {
  const first = player === game.p1
  if (!first && player !== game.p2) return undefined
  const report = first === (side === 'mine') ? game.p1Report : game.p2Report
  return report && (first ? { mine: report.p1, theirs: report.p2 } : { mine: report.p2, theirs: report.p1 })
}

export function readScore(typed: string, most = HAND_SCORE_MAX): number | undefined {
  const text = typed.trim()
  const score = /^[0-9]{1,3}$/.test(text) ? Number(text) : Number.NaN
  return score <= most ? score : undefined
}

/**
 * Whether the result is certain enough to need no correction: it isn't disputed, and the game was tracked in the app or
 * reported by both players.
 */
const isSettled = ({ disputed, battleId, p1Report, p2Report }: Pairing): boolean =>
  !disputed && Boolean(battleId || (p1Report && p2Report))

/**
 * Finds the game for a result that a player types in: the newest one that only the opponent has reported, else the two
 * players' game in the latest round if its result isn't settled yet. Undefined if the report creates a new game.
 */
export function gameToReport(
  pairings: readonly Pairing[],
  player: string,
  opponent: string,
): Pairing | undefined {
  const games = pairings.filter((game) => opponentIn(game, player) === opponent && !game.organizerRuled)
  const [latest] = organizerRoundNumbers(pairings)
  return (
    games
      .filter((game) => reportBy(game, player, 'theirs') && !reportBy(game, player, 'mine'))
      .reduce<Pairing | undefined>(
        (newest, game) => (newest && (newest.createdAt ?? '') >= (game.createdAt ?? '') ? newest : game),
        undefined,
      ) ?? games.find((game) => isOrganizerRow(game) && game.round === latest && !isSettled(game))
  )
}

/** Whether the opponent has typed in the result and the player still has to confirm or correct it. */
export const awaitsConfirmation = (game: Pairing, player: string): boolean =>
  !isSettled(game) &&
  !game.organizerRuled &&
  reportBy(game, player, 'theirs') !== undefined &&
  !reportBy(game, player, 'mine')

/**
 * A key that changes with each new round, report by an opponent, or ruling by the organizer. The notice about the
 * player's own report is then hidden.
 */
export const opponentReportsKey = (pairings: readonly Pairing[], player: string): string =>
  JSON.stringify([
    organizerRoundNumbers(pairings)[0],
    pairings.flatMap((game) => {
      const theirs = reportBy(game, player, 'theirs')
      const ruled = game.organizerRuled && opponentIn(game, player) !== null
      return theirs || ruled ? [[game.id, theirs, ruled]] : []
    }),
  ])

/**
 * Whether the player reported the game from the battle with this id in their log. The opponent's report isn't trusted:
 * it could name any battle.
 */
export function isReportedFromBattle(
  { p1, battleId, p1Report, p2Report }: Pick<Pairing, 'p1' | 'battleId' | 'p1Report' | 'p2Report'>,
  player: string,
  id: string,
): boolean {
  const [own, other] = player === p1 ? [p1Report, p2Report] : [p2Report, p1Report]
  // Older reports have no battle id. Use the id stored with the game, unless the opponent's report has set it.
  const first = own && other?.battleId !== battleId ? battleId : undefined
  return id === (own?.battleId ?? first)
}

/**
 * What a player's report does: create a game, report it for the first time, replace the player's earlier report,
 * confirm the opponent's, dispute it, or nothing, since the organizer has ruled.
 */
export type ReportEffect = 'new' | 'sets' | 'corrects' | 'confirms' | 'disputes' | 'ruled'

export function reportEffect(game: Game | undefined, player: string, scores: ReportedScores): ReportEffect {
  if (!game) return 'new'
  if (game.organizerRuled) return 'ruled'
  const theirs = reportBy(game, player, 'theirs')
  if (!theirs) return reportBy(game, player, 'mine') ? 'corrects' : 'sets'
  return theirs.mine === scores.mine && theirs.theirs === scores.theirs ? 'confirms' : 'disputes'
}

export const canCorrect = (game: Game, player: string, running: boolean): boolean =>
  running && !game.organizerRuled && opponentIn(game, player) !== null

// ---- Texts ----

const ruledText = () => tr('The organizer has ruled on this game; ask them to change it.')

/** Tells the player, before the report is sent, what it will do. */
export function reportHint(effect: ReportEffect | undefined, name: string, theirs?: ReportedScores): string {
  if (effect === 'ruled') return ruledText()
  if (effect === 'corrects') return tr('This replaces the result that you reported before.')
  if (effect === 'confirms') return tr('This matches {name}’s report: the result will stand.', { name })
  if (effect === 'disputes' && theirs)
    return tr(
      '{name} reported {them} for them and {you} for you: a different result goes to the organizer to settle.',
      { name, them: theirs.theirs, you: theirs.mine },
    )
  return tr('Your opponent can report it too; if the results differ, the organizer settles it.')
}

type Scored = readonly [name: string, score: number]

export const reportedText = (name: string, [first, v]: Scored, [second, v2]: Scored): string =>
  tr('{name} reported: {first} {v}, {second} {v2}.', { name, first, v, second, v2 })

export function handReportDone(effect: ReportEffect, name: string): string {
  if (effect === 'confirms') return tr('Confirmed: you and {name} reported the same result.', { name })
  if (effect === 'disputes')
    return tr('{name} reported a different result, so the organizer will settle it.', { name })
  return tr('Result reported. {name} can confirm it from the event page.', { name })
}

/** Texts for the service's refusals, found by words in its message. */
const REFUSALS: readonly [words: RegExp, text: () => string][] = [
  [/event is not active/i, () => tr('The event is not running, so results cannot be reported now.')],
  [
    /not a member of this event|not a player in this pairing/i,
    () => tr('Only the players in a game can report it.'),
  ],
  [/opponent is not a member/i, () => tr('That player is no longer in this event.')],
  [/pick a different opponent/i, () => tr('Pick who you played.')],
  [/generates its own pairings/i, () => tr('This event reports its games from its pairings.')],
  [/organizer has ruled/i, ruledText],
]

export const handReportRefusal = (message: string): string =>
  REFUSALS.find(([words]) => words.test(message))?.[1]() ?? message
