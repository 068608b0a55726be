import { withFields } from '@/basics/fields'
import { resultFromScores } from '@/basics/gameResult'
import { asRecord, isListOf, isNumber, isText, rowOf, type UnknownRecord } from '@/basics/readers'
import type { BySide, Side } from '@/battle/sides'
import type { ScoredSecondary } from '@/events/gameStats'
import type { GameClaims } from '@/events/service/gameStats'
import type { BattleRecord, BattleResult, SecondaryEvent } from '../records'
import { isFreeSecondary } from '../rules/cards/secondaryEvents'
import { isKotcGame } from '../rules/formats/gameTypes'
import { gameKeyFor } from './publicGame'

/** The other phone's result of a linked battle, if it differs from this phone's. Sides are as seen from this phone. */
export interface GameClaim {
  battleId: string
  myScore: number
  opponentScore: number
  result?: BattleResult
  conceded?: Side
  /** How the points were scored, if the other phone has sent this. */
  breakdown?: Required<Pick<BattleRecord, 'primaryByRound' | 'secondaryEvents'>>
}

const ASK_WITHIN_MS = 30 * 24 * 60 * 60_000

/**
 * Whether the battle began in the last 30 days. Older battles aren't checked for corrections by the opponent or an
 * organizer.
 */
export const isRecentBattle = ({ startedOn, date }: BattleRecord, now = Date.now()): boolean =>
  now - Date.parse(startedOn ?? date) < ASK_WITHIN_MS

export const canBeDisputed = (battle: BattleRecord, now?: number): boolean =>
  battle.roomCode !== undefined && isRecentBattle(battle, now)

const RESULTS = new Map<unknown, BattleResult>([
  ['a', 'loss'],
  ['b', 'win'],
  ['draw', 'draw'],
])
const SIDES = new Map<unknown, Side>([
  ['a', 'opponent'],
  ['b', 'me'],
])

const isRounds = isListOf(isNumber)
const isSecondaries = isListOf(rowOf({ name: isText, round: isNumber, points: isNumber }))

/**
 * Replaces the scores of the record's secondary cards with those from the other phone's result. That result lists only
 * scored cards, so draws, and held or discarded cards, stay as recorded.
 */
function mergeCards(own: readonly SecondaryEvent[], told: BySide<ScoredSecondary[]>): SecondaryEvent[] {
  const left: BySide<ScoredSecondary[]> = { me: [...told.me], opponent: [...told.opponent] }
  const known = own.flatMap((event): SecondaryEvent[] => {
    const { side, name, roundDrawn, roundScored, discarded } = event
    if (discarded) return [event]
    const place = left[side].findIndex(
      (card) =>
        card.name === name &&
        (roundScored === undefined ? card.round >= roundDrawn : card.round === roundScored),
    )
    const [card] = place < 0 ? [] : left[side].splice(place, 1)
    if (card) return [{ ...event, roundScored: card.round, points: card.points }]
    return roundScored === undefined ? [event] : []
  })
  const others = (side: Side) =>
    left[side].map(
      ({ name, round, points }, place): SecondaryEvent => ({
        id: `se-claim-${side}-${place}`,
        side,
        name,
        roundDrawn: round,
        roundScored: round,
        points,
      }),
    )
  return [...known, ...others('me'), ...others('opponent')]
}

function readBreakdown(claim: UnknownRecord, own: readonly SecondaryEvent[] = []): GameClaim['breakdown'] {
  const rounds = [claim.primary_rounds_b, claim.primary_rounds_a]
  // Cards missing from the other phone's result count as an empty list, but only if this phone has recorded none
  // either.
  const none = own.length ? undefined : []
  const cards = [claim.secondaries_b ?? none, claim.secondaries_a ?? none]
  if (!rounds.every(isRounds) || !cards.every(isSecondaries)) return undefined
  const [me, opponent] = rounds as [number[], number[]]
  const [mine, theirs] = cards as [ScoredSecondary[], ScoredSecondary[]]
  return {
    primaryByRound: { me, opponent },
    secondaryEvents: mergeCards(own, { me: mine, opponent: theirs }),
  }
}

/**
 * The result that the other phone has sent, if it differs from this phone's record. Undefined if both players have the
 * same faction: the factions tell whose result it is.
 */
export function pendingClaimFor(battle: BattleRecord, row: GameClaims | undefined): GameClaim | undefined {
  const { myFactionId, opponentFactionId } = battle
  if (!row || battle.disputeDismissedAt || battle.organizerRuled || isKotcGame(battle)) return undefined
  if (!myFactionId || !opponentFactionId || myFactionId === opponentFactionId) return undefined
  const claim = [row.claim_a, row.claim_b]
    .map(asRecord)
    .find((one) => one?.faction_a === opponentFactionId && one.faction_b === myFactionId)
  if (!claim) return undefined
  const [myScore, opponentScore] = [claim.score_b, claim.score_a] as [number, number]
  if (!(Number.isFinite(myScore) && Number.isFinite(opponentScore) && myScore >= 0 && opponentScore >= 0))
    return undefined
  const result = RESULTS.get(claim.result)
  const agrees =
    myScore === battle.myScore &&
    opponentScore === battle.opponentScore &&
    (result === undefined || result === battle.result)
  if (agrees) return undefined
  // The other phone's result lists secondary points only by card, so it is incomplete if the battle has points without
  // a card.
  const isWhole = !battle.secondaryEvents?.some(({ name }) => isFreeSecondary(name))
  return withFields<GameClaim>({
    battleId: battle.id,
    myScore,
    opponentScore,
    result,
    conceded: SIDES.get(claim.conceded),
    breakdown: isWhole ? readBreakdown(claim, battle.secondaryEvents) : undefined,
  })
}

export function pendingClaims(battles: readonly BattleRecord[], rows: readonly GameClaims[]): GameClaim[] {
  const byKey = new Map(rows.map((row) => [row.game_key, row]))
  return battles.flatMap((battle) => pendingClaimFor(battle, byKey.get(gameKeyFor(battle))) ?? [])
}

/** The changes that make the record match the opponent's claim. */
export function acceptClaimPatch(
  { myScore, opponentScore, result: told, conceded: gaveUp, breakdown }: GameClaim,
  conceded: Side | undefined,
): Partial<BattleRecord> {
  const result = told ?? resultFromScores(myScore, opponentScore, conceded)
  return {
    myScore,
    opponentScore,
    result,
    conceded: told ? gaveUp : conceded,
    ...breakdown,
    reconciledAt: new Date().toISOString(),
    disputeDismissedAt: undefined,
  }
}
