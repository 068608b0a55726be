import type { Side } from '@/battle/sides'
import { flip } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import type { BattleSession, SecondaryMode, TickCounts } from '../../records'
import { LAST_ROUND } from '../positions'
import { missionOf, primaryBlocksAt, primaryInfo } from './primaryMissions'
import { whenText } from './secondaryCards'
import { secondaryModeFor } from './secondaryDeck'
import { fixedCardLeft, roundSecondaries, type SecondaryRow } from './secondaryRounds'

/** When victory points are due, and in which order the phone asks for them. */

const isDueInCommandPhase = (when: string) => /command phase/i.test(when)

const isCommandPhaseScored = (name: string, mode: SecondaryMode): boolean =>
  isDueInCommandPhase(whenText(name, mode))

/** The card scores the moment it happens. */
const AT_ONCE = /while this card is active/i
const OPPONENT_TURN = /end of your opponent['’]?s turn/i
const EITHER_TURN = /end of a turn|end of either player['’]?s turn/i
const OWN_TURN = /end of your turn/i

/** At whose turn ends the card is due: its holder's, the opponent's. */
export function secondaryTurnEnds(name: string, mode: SecondaryMode): { own: boolean; opp: boolean } {
  const when = whenText(name, mode)
  const either = EITHER_TURN.test(when) || AT_ONCE.test(when)
  const opp = OPPONENT_TURN.test(when) || either
  return { own: OWN_TURN.test(when) || either || !opp, opp }
}

/** Whether a card that is kept at the end of this turn can score in the round's second turn, too. */
export function scoresNextTurn(battle: BattleSession, side: Side, name: string, ended: Side): boolean {
  const { own, opp } = secondaryTurnEnds(name, secondaryModeFor(battle, side))
  return ended === battle.firstTurn && (ended === side ? opp : own)
}

/** A fixed card that scores in both turns of a round stays open until it has given all that it can. */
function isOpen(battle: BattleSession, side: Side, { name, scored, active }: SecondaryRow): boolean {
  if (secondaryModeFor(battle, side) === 'tactical') return active === true
  const { own, opp } = secondaryTurnEnds(name, 'fixed')
  return (
    (scored === undefined || (own && opp)) && fixedCardLeft(battle, side, battle.round, name) > (scored ?? 0)
  )
}

const openCards = (battle: BattleSession, side: Side): string[] =>
  roundSecondaries(battle, battle.round, side)
    .filter((row) => isOpen(battle, side, row))
    .map(({ name }) => name)

// ---- The end of a turn ----

export interface TurnEndPrompts {
  /** Whose turn ends. */
  ended: Side
  owner: { side: Side; primary: boolean; cards: string[] }
  other: { side: Side; cards: string[] }
}

/** What is due at the end of this turn. A linked phone asks for its own player alone. */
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

// ---- Queues of what the phone asks for, one after the other ----

export const PRIMARY_AT_COMMAND = '__primary_cmd__'
export const PRIMARY_AT_TURN_END = '__primary_turn__'
export const OTHER_SIDE = 'otherside:'

export interface QueueEntry {
  key: string
  side: Side
}

/** The place of an entry among those of one player that follow each other. */
export interface QueueSpot {
  side: Side
  n: number
  of: number
  /** The phone goes to the other player here. */
  handover: boolean
}

export function queueSpots(entries: readonly QueueEntry[]): Map<string, QueueSpot> {
  const runs: QueueEntry[][] = []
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

/** " · 1 OF 2" */
export const queueCountLabel = (spot: QueueSpot | undefined): string =>
  spot && spot.of > 1 ? ` · ${tr('{n} OF {of}', { n: spot.n, of: spot.of })}` : ''

/** The cards of the side that is not the viewer's carry a prefix. */
export function endOfTurnQueue({ owner, other }: TurnEndPrompts, viewer: Side) {
  const prefix = other.side === viewer ? '' : OTHER_SIDE
  const entries: QueueEntry[] = [
    ...(owner.primary ? [PRIMARY_AT_TURN_END] : []).map((key) => ({ key, side: owner.side })),
    ...owner.cards.map((key) => ({ key, side: owner.side })),
    ...other.cards.map((name) => ({ key: prefix + name, side: other.side })),
  ]
  return { queue: entries.map(({ key }) => key), spots: queueSpots(entries) }
}

/** What the side in turn scores at the end of its Command phase. */
export function commandEndQueue(
  battle: BattleSession,
  linked: boolean,
): { side: Side; queue: string[] } | null {
  const side = battle.activeTurn
  if (linked && side !== 'me') return null
  const mission = primaryInfo(missionOf(battle, side))
  const mode = secondaryModeFor(battle, side)
  const queue = [
    ...(primaryBlocksAt(mission, battle.round, 'command').length ? [PRIMARY_AT_COMMAND] : []),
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

/** Under which the battle keeps what was ticked for a card as that side's turn ended. */
export const turnKey = ({ side, round, name }: CardInRound, ended: Side) =>
  [round, side, name, ended].join('|')

/** Under which the battle keeps what is ticked for a card in the whole round. */
export const cardKey = (round: number, side: Side, card: string): string => [round, side, card].join('|')

type ScoredCard = CardInRound & Pick<SecondaryRow, 'id' | 'scored'>

/**
 * What is ticked for a card in the whole round. Earlier versions kept it for the two turns alone. A score that was
 * cleared leaves the ticks of its turn behind: they count no more.
 */
export function cardTicks({ ticks = {} }: BattleSession, card: ScoredCard): TickCounts {
  if (!card.scored) return {}
  const [own = {}, other = {}] = [ticks[turnKey(card, 'me')], ticks[turnKey(card, 'opponent')]]
  return ticks[cardKey(card.round, card.side, card.id)] ?? countsWith(own, other, 1)
}

/** The counts with others added (1) or taken away (-1). */
const countsWith = (counts: TickCounts, others: TickCounts, sign: 1 | -1): TickCounts => ({
  ...counts,
  ...Object.fromEntries(
    Object.entries(others).map(([line, count]) => [line, Math.max(0, (counts[line] ?? 0) + sign * count)]),
  ),
})

/** What is ticked for a card in the round beside what it gave as that side's turn ended. */
export const otherTicks = (battle: BattleSession, card: ScoredCard, ended: Side): TickCounts =>
  countsWith(cardTicks(battle, card), (card.scored && battle.ticks?.[turnKey(card, ended)]) || {}, -1)

/** What the ends of turns gave of a card counts no more; that they were answered stays. */
function turnsReplaced({ ticks = {} }: BattleSession, card: CardInRound): BattleSession['ticks'] {
  const turns = (['me', 'opponent'] as const).flatMap((ended) => {
    const ticked = ticks[turnKey(card, ended)]
    return ticked ? [[turnKey(card, ended), countsWith(ticked, ticked, -1)]] : []
  })
  return Object.fromEntries(turns)
}

/**
 * The battle's ticks once a card has another score, with what is ticked for it: in the whole round, which takes the place
 * of all before, or as the turn of `ended` is over. That takes the place of what the same turn gave before, and comes on
 * top of the rest of the round. A number for the whole round leaves ticked what was scored.
 */
export function ticksWith(
  battle: BattleSession,
  card: CardInRound,
  ticked?: TickCounts,
  ended?: Side,
): BattleSession['ticks'] {
  const { ticks } = battle
  const { side, round, name } = card
  const row = roundSecondaries(battle, round, side).find((other) => other.name === name && !other.discarded)
  const scored = row && { ...row, ...card }
  const counts = ticked ?? (scored ? cardTicks(battle, scored) : {})
  const inTurns = ended ? { [turnKey(card, ended)]: counts } : turnsReplaced(battle, card)
  if (!scored) return { ...ticks, ...inTurns }
  const whole = ended ? countsWith(otherTicks(battle, scored, ended), counts, 1) : counts
  return { ...ticks, ...inTurns, [cardKey(round, side, scored.id)]: whole }
}

/** Whether the card can be scored right now, and when it can. */
export function secondaryWindowOpen(
  battle: BattleSession,
  name: string,
  side: Side,
  linked = false,
): { open: boolean; why: string } {
  const why = whenText(name, secondaryModeFor(battle, side))
  if (AT_ONCE.test(why)) return { open: true, why }
  if (isDueInCommandPhase(why)) return { open: battle.phase === 'command' && battle.activeTurn === side, why }
  if (battle.phase !== 'end') return { open: false, why }
  const { owner, other } = turnEndPrompts(battle, linked, () => false)
  return { open: (owner.side === side ? owner : other).cards.includes(name), why }
}
