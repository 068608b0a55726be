import { isSameJson } from '@/basics/fields'
import type { Side } from '@/battle/sides'
import type { BattleSession, CpLogEntry, ScoringTickCounts, SecondaryEvent, SessionPatch } from '../records'
import { missionOf } from '../rules/cards/primaryMissions'
import {
  countedRoundPoints,
  enteredRoundPoints,
  primaryBaseFor,
  primaryPointsInRound,
  primaryRoundLimit,
  primaryRoundMax,
  primaryTicksInRound,
  type ScoringWindow,
  scoringWindowKey,
  wholeRoundScorePatch,
} from '../rules/cards/primaryWindows'
import { cardTurnKey, ticksAfterCardScore } from '../rules/cards/scoringWindows'
import {
  heldBy,
  newSecondaryEvent,
  secondaryHandPatch,
  secondaryModeFor,
  withoutCard,
} from '../rules/cards/secondaryDeck'
import {
  isFreeSecondary,
  roundOfDiscard,
  secondaryTotal,
  withEventChanged,
} from '../rules/cards/secondaryEvents'
import { maxPointsForCard } from '../rules/cards/secondaryRounds'
import { missionLimits } from '../rules/formats/gameTypes'
import { pushPrimary, pushSecondary } from '../rules/ledger'
import { applySessionPatch } from '../rules/sessionPatch'
import { actingSide, type Battle, type BattleChange, cardHolderSide } from './battle'
import { undiscard } from './discards'

// How victory points are scored and cleared.

interface WholeRound {
  /** Ignores the round's cap; only the battle's cap applies. */
  uncapRound?: boolean
  /** The boxes ticked for the points. Omit it for points typed as a number: the ticks then stay as they were. */
  ticks?: ScoringTickCounts
}

/** Sets the points of the side's primary mission for a whole round. */
function scorePrimary(
  battle: Battle,
  vp: number,
  round = battle.session.round,
  side = actingSide(battle.session),
  { uncapRound = false, ticks }: WholeRound = {},
): BattleChange {
  const { session } = battle
  const roundCap = uncapRound ? missionLimits(session).primary : primaryRoundMax(session, side)
  const ticked = ticks ?? (vp > 0 ? primaryTicksInRound(session, side, round) : {})
  return {
    ...primaryPatch(session, Math.min(vp, roundCap), round, side),
    ...wholeRoundScorePatch(session, { round, side }, ticked, ticks ? undefined : vp),
  }
}

/** Sets the points and the ticks of one scoring window. If it is scored again, the new points replace its old ones. */
function scoreWindow(
  { session }: Battle,
  vp: number,
  at: ScoringWindow,
  counts: ScoringTickCounts,
): BattleChange {
  const { round, side } = at
  const base = primaryBaseFor(session, at)
  const total = Math.max(base, Math.min(base + vp, primaryRoundLimit(session, at)))
  const key = scoringWindowKey(at)
  return {
    ...primaryPatch(session, total, round, side),
    windowPoints: { ...session.windowPoints, [key]: total - base },
    ticks: { ...session.ticks, [key]: counts },
  }
}

const sum = (points: readonly number[]) => points.reduce((total, vp) => total + vp, 0)

/**
 * Sets the points entered for a round, applies the battle's cap to all rounds again, and updates the ledger entries.
 */
function primaryPatch(session: BattleSession, vp: number, round: number, side: Side): SessionPatch {
  const reason = missionOf(session, side) || 'Primary'
  const known = enteredRoundPoints(session, side)
  const entered = Array.from({ length: Math.max(known.length, round) }, (_, at) => known[at] ?? 0)
  entered[round - 1] = Math.max(0, vp)
  const rounds = countedRoundPoints(session, entered)
  const cpLog = rounds.reduce((log, points, at) => {
    const isTold = at === round - 1 || points !== primaryPointsInRound(session, side, at + 1)
    return isTold
      ? pushPrimary(log, { side, delta: 0, reason, kind: 'primary', vp: points, round: at + 1 })
      : log
  }, session.cpLog)
  // Points sent by older app versions, which only send a player's total, without the points of each round.
  const ofNoRound = Math.max(0, session[side].primary - sum(session.primaryByRound[side]))
  const primary = Math.min(missionLimits(session).primary, ofNoRound + sum(rounds))
  return {
    [side]: { ...session[side], primary },
    primaryByRound: { ...session.primaryByRound, [side]: rounds },
    primaryEntered: { ...session.primaryEntered, [side]: isSameJson(entered, rounds) ? undefined : entered },
    cpLog,
  }
}

/** The changes after a card's score was set or cleared: the cards, the side's new total and the ledger entries. */
function scoredPatch(
  session: BattleSession,
  side: Side,
  secondaryEvents: SecondaryEvent[],
  entries: { reason: string; vp: number; round: number }[],
): SessionPatch {
  return {
    secondaryEvents,
    [side]: { ...session[side], secondary: secondaryTotal({ ...session, secondaryEvents }, side) },
    cpLog: entries.reduce<CpLogEntry[]>(
      (log, entry) => pushSecondary(log, { side, delta: 0, kind: 'secondary', ...entry }),
      session.cpLog,
    ),
  }
}

const removal = (name: string, round: number) => ({ reason: `Removed: ${name}`, vp: 0, round })

/** A card that the side still held in this round, and discarded later. */
const discardedLater = ({ secondaryEvents }: BattleSession, side: Side, name: string, round: number) =>
  secondaryEvents.find(
    (card) =>
      card.side === side &&
      card.name === name &&
      card.roundDrawn <= round &&
      (roundOfDiscard(card) ?? round) > round,
  )

interface CardScore {
  /** The boxes ticked for the points. Omit it for points typed as a number: the ticks then stay as they were. */
  ticks?: ScoringTickCounts
  /** Whose turn the ticks are for. If absent, they are for the whole round. */
  ended?: Side
}

/** Scores a card in a round, and replaces its earlier score in that round. */
function scoreSecondary(
  battle: Battle,
  name: string,
  asked: number,
  round = battle.session.round,
  askedSide?: Side,
  { ticks, ended }: CardScore = {},
): BattleChange {
  const { session } = battle
  const side = cardHolderSide(battle, askedSide)
  const mode = secondaryModeFor(session, side)
  const { secondaryEvents: events } = session
  const points = Math.min(asked, maxPointsForCard(session, side, round, name))
  if (points <= 0) return undefined
  const back = undiscard(battle, discardedLater(session, side, name, round))
  if (back) {
    const held = { ...battle, session: applySessionPatch(session, back) }
    return { ...back, ...scoreSecondary(held, name, asked, round, side, { ticks, ended }) }
  }
  const cards = events.filter((event) => event.side === side && event.name === name && !event.discarded)
  // A drawn card scores once per battle: scoring it in another round moves its points there.
  const scoresOnce = mode === 'tactical' && !isFreeSecondary(name)
  const known =
    cards.find(({ roundScored }) => roundScored === round) ??
    cards.find(({ roundScored }) => roundScored === undefined) ??
    (scoresOnce ? cards[0] : undefined)
  const card = { side, round, name }
  if (known?.roundScored === round && known.points === points)
    return { ticks: ticksAfterCardScore(session, card, ticks, ended) }
  const before = known?.roundScored ?? round
  const score = { roundScored: round, points }
  const next = known
    ? withEventChanged(events, known, score)
    : [...events, { ...newSecondaryEvent(side, name, round), ...score }]
  const hand = withoutCard(heldBy(session, side), name)
  // If the card's points move from another round, clear the boxes that were ticked for them in that round.
  const left =
    before === round
      ? session
      : { ...session, ticks: ticksAfterCardScore(session, { ...card, round: before }, {}) }
  return {
    ...scoredPatch(session, side, next, [
      ...(before === round ? [] : [removal(name, before)]),
      { reason: name, vp: points, round },
    ]),
    ticks: ticksAfterCardScore(left, card, ticks, ended),
    ...(mode === 'tactical' && secondaryHandPatch(side, hand)),
  }
}

/** Removes a card's score in a round. `ended`: if the player entered 0 points for one turn, whose turn that was. */
function unscoreSecondary(
  battle: Battle,
  name: string,
  round = battle.session.round,
  askedSide?: Side,
  ended?: Side,
): BattleChange {
  const { session } = battle
  const side = cardHolderSide(battle, askedSide)
  const scored = session.secondaryEvents.find(
    (event) => event.side === side && event.name === name && event.roundScored === round,
  )
  if (!scored) return undefined
  const isFree = isFreeSecondary(name)
  const events = isFree
    ? session.secondaryEvents.filter((event) => event !== scored)
    : withEventChanged(session.secondaryEvents, scored, { roundScored: undefined, points: undefined })
  const returns = !isFree && secondaryModeFor(session, side) === 'tactical'
  const hand = withoutCard(heldBy(session, side), name)
  const card = { side, round, name }
  return {
    ...scoredPatch(session, side, events, [removal(name, round)]),
    ticks: { ...ticksAfterCardScore(session, card, {}), ...(ended && { [cardTurnKey(card, ended)]: {} }) },
    ...(returns && secondaryHandPatch(side, [...hand, name])),
  }
}

export const scoringOperations = { scorePrimary, scoreWindow, scoreSecondary, unscoreSecondary }
