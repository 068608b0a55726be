import type { Side } from '@/battle/sides'
import { flip } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import type { BattleSession, ScoringTickCounts, SecondaryMode } from '../../records'
import { LAST_ROUND } from '../positions'
import { missionOf, primaryBlocksAt, primaryInfo } from './primaryMissions'
import { cardWhenText } from './secondaryCards'
import { secondaryModeFor } from './secondaryDeck'
import { fixedCardPointsLeft, roundSecondaries, type SecondaryRow } from './secondaryRounds'

// When victory points are due, and in which order the phone asks for them.

const isDueInCommandPhase = (when: string) => /command phase/i.test(when)

const isCommandPhaseScored = (name: string, mode: SecondaryMode): boolean =>
  isDueInCommandPhase(cardWhenText(name, mode))

/** The card scores as soon as its condition is met. The app also asks for it at the end of each turn. */
const AT_ONCE = /while this card is active/i
const OPPONENT_TURN = /end of your opponent['’]?s turn/i
const EITHER_TURN = /end of a turn|end of either player['’]?s turn/i
const OWN_TURN = /end of your turn/i

/** Whether the card scores at the end of its holder's turns (`own`), of the opponent's turns (`opp`), or of both. */
export function secondaryTurnEnds(name: string, mode: SecondaryMode): { own: boolean; opp: boolean } {
  const when = cardWhenText(name, mode)
  const either = EITHER_TURN.test(when) || AT_ONCE.test(when)
  const opp = OPPONENT_TURN.test(when) || either
  return { own: OWN_TURN.test(when) || either || !opp, opp }
}

/** Whether the card, if kept at the end of the `ended` side's turn, can still score in the round's other turn. */
export function canScoreNextTurn(battle: BattleSession, side: Side, name: string, ended: Side): boolean {
  const { own, opp } = secondaryTurnEnds(name, secondaryModeFor(battle, side))
  return ended === battle.firstTurn && (ended === side ? opp : own)
}

/** Whether the card can still score: a fixed one may score in both turns of a round, up to its maximum. */
function isOpen(battle: BattleSession, side: Side, { name, scored, active }: SecondaryRow): boolean {
  if (secondaryModeFor(battle, side) === 'tactical') return active === true
  const { own, opp } = secondaryTurnEnds(name, 'fixed')
  return (
    (scored === undefined || (own && opp)) &&
    fixedCardPointsLeft(battle, side, battle.round, name) > (scored ?? 0)
  )
}

const openCards = (battle: BattleSession, side: Side): string[] =>
  roundSecondaries(battle, battle.round, side)
    .filter((row) => isOpen(battle, side, row))
    .map(({ name }) => name)

// ---- The end of a turn ----

export interface TurnEndPrompts {
  /** The side whose turn ends. */
  ended: Side
  owner: { side: Side; primary: boolean; cards: string[] }
  other: { side: Side; cards: string[] }
}

/** Everything to be scored at the end of this turn. A linked phone asks only its own player. */
export function turnEndPrompts(
  battle: BattleSession,
  linked: boolean,
  isPrimaryDue: (side: Side) => boolean,
): TurnEndPrompts {
  const owner = battle.activeTurn
  const other = flip(owner)
  const isLastTurn = battle.round >= LAST_ROUND && owner !== battle.firstTurn
  const asked = (side: Side) => !linked || side === 'me'
  const due = (side: Side, isDue: (ends: { own: boolean; opp: boolean }) => boolean) => {
    const mode = secondaryModeFor(battle, side)
    const turnEndCards = openCards(battle, side).filter((name) => !isCommandPhaseScored(name, mode))
    return asked(side) ? turnEndCards.filter((name) => isDue(secondaryTurnEnds(name, mode))) : []
  }
  return {
    ended: owner,
    owner: {
      side: owner,
      primary: asked(owner) && isPrimaryDue(owner),
      cards: due(owner, ({ own }) => own || isLastTurn),
    },
    other: { side: other, cards: due(other, ({ opp }) => opp) },
  }
}

// ---- The order in which the app asks the players for scores ----

export const PRIMARY_AT_COMMAND_KEY = '__primary_cmd__'
export const PRIMARY_AT_TURN_END_KEY = '__primary_turn__'
export const OTHER_SIDE_CARD_PREFIX = 'otherside:'

export interface ScoreQueueEntry {
  key: string
  side: Side
}

/** Place of a score among those that the same player is asked for in a row, such as 1 of 2. */
export interface QueueSpot {
  side: Side
  n: number
  of: number
  /** The phone has to be handed to the other player for this entry. */
  handover: boolean
}

export function queueSpots(entries: readonly ScoreQueueEntry[]): Map<string, QueueSpot> {
  const runs: ScoreQueueEntry[][] = []
  for (const entry of entries) {
    const run = runs.at(-1)
    if (run?.[0]?.side === entry.side) run.push(entry)
    else runs.push([entry])
  }
  const spots = runs.flatMap((run, at) =>
    run.map(({ key, side }, place): [string, QueueSpot] => [
      key,
      { side, n: place + 1, of: run.length, handover: at > 0 && place === 0 },
    ]),
  )
  return new Map(spots)
}

/**
 * Label for one of several scores that the app asks the same player for in a row, such as " · 1 OF 2". Empty for a
 * single score.
 */
export const queueCountLabel = (spot: QueueSpot | undefined): string =>
  spot && spot.of > 1 ? ` · ${tr('{n} OF {of}', { n: spot.n, of: spot.of })}` : ''

/**
 * The scores to ask for at the end of a turn, in order. If the `viewer` has the turn, the other player's cards get a
 * prefix in their key, since both players can hold the same card.
 */
export function endOfTurnQueue({ owner, other }: TurnEndPrompts, viewer: Side) {
  const prefix = other.side === viewer ? '' : OTHER_SIDE_CARD_PREFIX
  const entries: ScoreQueueEntry[] = [
    ...(owner.primary ? [PRIMARY_AT_TURN_END_KEY] : []).map((key) => ({ key, side: owner.side })),
    ...owner.cards.map((key) => ({ key, side: owner.side })),
    ...other.cards.map((name) => ({ key: prefix + name, side: other.side })),
  ]
  return { queue: entries.map(({ key }) => key), spots: queueSpots(entries) }
}

/** Queue of the scores that the player whose turn it is can enter at the end of the Command phase. */
export function commandEndQueue(
  battle: BattleSession,
  linked: boolean,
): { side: Side; queue: string[] } | null {
  const side = battle.activeTurn
  if (linked && side !== 'me') return null
  const mission = primaryInfo(missionOf(battle, side))
  const mode = secondaryModeFor(battle, side)
  const queue = [
    ...(primaryBlocksAt(mission, battle.round, 'command').length ? [PRIMARY_AT_COMMAND_KEY] : []),
    ...openCards(battle, side).filter((name) => isCommandPhaseScored(name, mode)),
  ]
  return queue.length ? { side, queue } : null
}

// ---- One card ----

export interface CardInRound {
  side: Side
  round: number
  name: string
}

/** Key under which the battle stores what was ticked for a card at the end of the `ended` side's turn. */
export const cardTurnKey = ({ side, round, name }: CardInRound, ended: Side) =>
  [round, side, name, ended].join('|')

/** Key under which the battle stores what is ticked for a card in the whole round. */
export const cardRoundKey = (round: number, side: Side, card: string): string => [round, side, card].join('|')

type ScoredCard = CardInRound & Pick<SecondaryRow, 'id' | 'scored'>

/** The ticks behind a card's score in the round. Earlier versions stored them only by turn. */
export function scoringTicksOfCard({ ticks = {} }: BattleSession, card: ScoredCard): ScoringTickCounts {
  if (!card.scored) return {}
  const [own = {}, other = {}] = [ticks[cardTurnKey(card, 'me')], ticks[cardTurnKey(card, 'opponent')]]
  return ticks[cardRoundKey(card.round, card.side, card.id)] ?? countsWith(own, other, 1)
}

/** Adds (`sign` 1) or subtracts (-1) the `others`, line by line. */
const countsWith = (
  counts: ScoringTickCounts,
  others: ScoringTickCounts,
  sign: 1 | -1,
): ScoringTickCounts => ({
  ...counts,
  ...Object.fromEntries(
    Object.entries(others).map(([line, count]) => [line, Math.max(0, (counts[line] ?? 0) + sign * count)]),
  ),
})

/**
 * The boxes ticked for a card in the round, except those ticked at the end of one turn. `ended`: the side whose turn
 * that was.
 */
export const scoringTicksOutsideTurn = (
  battle: BattleSession,
  card: ScoredCard,
  ended: Side,
): ScoringTickCounts =>
  countsWith(
    scoringTicksOfCard(battle, card),
    (card.scored && battle.ticks?.[cardTurnKey(card, ended)]) || {},
    -1,
  )

/** Sets what was ticked for the card at the end of each turn to 0. Without these entries, the app would ask again. */
function turnsReplaced({ ticks = {} }: BattleSession, card: CardInRound): BattleSession['ticks'] {
  const turns = (['me', 'opponent'] as const).flatMap((ended) => {
    const ticked = ticks[cardTurnKey(card, ended)]
    return ticked ? [[cardTurnKey(card, ended), countsWith(ticked, ticked, -1)]] : []
  })
  return Object.fromEntries(turns)
}

/**
 * `battle.ticks` after a card was scored. `ended`: whose turn was scored, if not the whole round. Typed points have no
 * `ticked`.
 */
export function ticksAfterCardScore(
  battle: BattleSession,
  card: CardInRound,
  ticked?: ScoringTickCounts,
  ended?: Side,
): BattleSession['ticks'] {
  const { ticks } = battle
  const { side, round, name } = card
  const row = roundSecondaries(battle, round, side).find((other) => other.name === name && !other.discarded)
  const scored = row && { ...row, ...card }
  const counts = ticked ?? (scored ? scoringTicksOfCard(battle, scored) : {})
  const inTurns = ended ? { [cardTurnKey(card, ended)]: counts } : turnsReplaced(battle, card)
  if (!scored) return { ...ticks, ...inTurns }
  const whole = ended ? countsWith(scoringTicksOutsideTurn(battle, scored, ended), counts, 1) : counts
  return { ...ticks, ...inTurns, [cardRoundKey(round, side, scored.id)]: whole }
}

/** Whether the card can be scored right now. `why` is the card's own text on when it scores. */
export function secondaryWindowOpen(
  battle: BattleSession,
  name: string,
  side: Side,
  linked = false,
): { open: boolean; why: string } {
  const why = cardWhenText(name, secondaryModeFor(battle, side))
  if (AT_ONCE.test(why)) return { open: true, why }
  if (isDueInCommandPhase(why)) return { open: battle.phase === 'command' && battle.activeTurn === side, why }
  if (battle.phase !== 'end') return { open: false, why }
  const { owner, other } = turnEndPrompts(battle, linked, () => false)
  return { open: (owner.side === side ? owner : other).cards.includes(name), why }
}
