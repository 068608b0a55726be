import { withFields } from '@/basics/fields'
import type { Side } from '@/battle/sides'
import type { PrimaryBlock } from '@/w40k/data/missions'
import type { BattleSession, TickCounts } from '../../records'
import { hasMissionCards, missionLimits } from '../formats/gameTypes'
import { LAST_ROUND } from '../positions'
import { isSame } from '../sessionPatch'
import {
  effectivePrimaryCounts,
  lineKey,
  linePoints,
  missionOf,
  type PrimaryTiming,
  primaryBlocksAt,
  primaryBlockTiming,
  primaryInfo,
  primaryTurnCap,
} from './primaryMissions'

/** The windows of a round in which a primary mission scores, and what each of them has given. */

export interface ScoringWindow {
  round: number
  side: Side
  window: PrimaryTiming
}

const WINDOWS: readonly PrimaryTiming[] = ['command', 'turn', 'endgame']

/** Under which the battle keeps the window's points and ticks. */
export const windowKey = ({ round, side, window }: ScoringWindow): string => [round, side, window].join('|')

/** What the window has given: null where a score for the whole round stands for it, undefined before it has scored. */
export const windowPointsOf = (battle: BattleSession, at: ScoringWindow): number | null | undefined =>
  battle.windowPoints?.[windowKey(at)]

/**
 * A score for the whole round stands for all that its windows have given, and for those whose lines it holds; one whose
 * lines it no longer holds is asked for again. The same record where there are none.
 */
export function windowPointsReplaced(
  battle: BattleSession,
  at: Pick<ScoringWindow, 'round' | 'side'>,
  held: readonly PrimaryTiming[],
) {
  const { windowPoints, ticks } = battle
  const heldBefore = tickedWindows(battle, at, ticks?.[roundKey(at.round, at.side)] ?? {})
  const replaced = WINDOWS.flatMap((window) => {
    const stands = held.includes(window) || typeof windowPointsOf(battle, { ...at, window }) === 'number'
    return stands || heldBefore.includes(window)
      ? [[windowKey({ ...at, window }), stands ? null : undefined]]
      : []
  })
  return replaced.length ? withFields({ ...windowPoints }, Object.fromEntries(replaced)) : windowPoints
}

/** Under which the battle keeps what is ticked for the whole round at once. */
const roundKey = (round: number, side: Side): string => [round, side].join('|')

const windowKeys = (round: number, side: Side): string[] =>
  WINDOWS.map((window) => windowKey({ round, side, window }))

/** Of all rounds: what is ticked for the primary mission of that side. */
const tickKeys = (side: Side): string[] =>
  Array.from({ length: LAST_ROUND }, (_, at) => at + 1).flatMap((round) => [
    roundKey(round, side),
    ...windowKeys(round, side),
  ])

const withoutTicks = ({ ticks }: BattleSession, keys: readonly string[]): BattleSession['ticks'] => {
  const stale = keys.filter((key) => ticks?.[key])
  return stale.length ? { ...ticks, ...Object.fromEntries(stale.map((key) => [key, {}])) } : ticks
}

/** What is ticked for the whole round takes the place of what was ticked in its windows. */
export const ticksOfRound = (
  battle: BattleSession,
  { round, side }: Pick<ScoringWindow, 'round' | 'side'>,
  ticked: TickCounts,
): BattleSession['ticks'] => ({
  ...withoutTicks(battle, windowKeys(round, side)),
  [roundKey(round, side)]: ticked,
})

/**
 * What was ticked for a mission says nothing of the one that has taken its place. That its windows were asked for stays.
 */
export function ticksOfMissions(battle: BattleSession, before: BattleSession): BattleSession['ticks'] {
  const replaced = (['me', 'opponent'] as const).filter(
    (side) => missionOf(battle, side) !== missionOf(before, side),
  )
  return withoutTicks(battle, replaced.flatMap(tickKeys))
}

/** What is ticked for the whole round, also where its windows were scored one by one since. */
export function roundTicks(battle: BattleSession, side: Side, round: number): TickCounts {
  const mission = primaryInfo(missionOf(battle, side))
  const blocks = primaryBlocksAt(mission, round, 'all')
  const counts = WINDOWS.filter(
    (window) => typeof windowPointsOf(battle, { round, side, window }) === 'number',
  ).flatMap((window) => {
    const ticked = battle.ticks?.[windowKey({ round, side, window })]
    return primaryBlocksAt(mission, round, window).flatMap((block, b) =>
      block.lines.map((_, l) => [lineKey(blocks.indexOf(block), l), ticked?.[lineKey(b, l)] ?? 0]),
    )
  })
  return { ...battle.ticks?.[roundKey(round, side)], ...Object.fromEntries(counts) }
}

/** The windows of the lines that are ticked for the whole round. */
export function tickedWindows(
  battle: BattleSession,
  { round, side }: Pick<ScoringWindow, 'round' | 'side'>,
  ticked: TickCounts,
): PrimaryTiming[] {
  const blocks = primaryBlocksAt(primaryInfo(missionOf(battle, side)), round, 'all')
  const counts = effectivePrimaryCounts(blocks, ticked)
  return blocks
    .filter(({ lines }, b) => lines.some((_, l) => counts[lineKey(b, l)]))
    .map((block) => primaryBlockTiming(block, round))
}

export const primaryInRound = (battle: BattleSession, side: Side, round: number): number =>
  battle.primaryByRound[side][round - 1] ?? 0

/** What counts of the points that were entered for each round: a battle gives no more than its limit. */
export function countedRounds(battle: BattleSession, entered: readonly number[]): number[] {
  let left = missionLimits(battle).primary
  return entered.map((vp) => {
    const counted = Math.min(vp, left)
    left -= counted
    return counted
  })
}

/** The points of each round as they were entered, unless other ones have come from another phone since. */
export function enteredRounds(battle: BattleSession, side: Side): number[] {
  const counted = battle.primaryByRound[side]
  const entered = battle.primaryEntered?.[side]
  return entered && isSame(countedRounds(battle, entered), counted) ? entered : counted
}

/**
 * The most that the mission gives in a round, without what is scored at the end of the battle. What players bring
 * along may have any limit for a round.
 */
export const primaryRoundMost = (battle: BattleSession, side: Side): number =>
  hasMissionCards(battle)
    ? primaryTurnCap(primaryInfo(missionOf(battle, side)))
    : missionLimits(battle).primary

/** What the ticks of the round give, without those of one window. */
function tickedPoints(
  battle: BattleSession,
  { round, side }: Pick<ScoringWindow, 'round' | 'side'>,
  without?: PrimaryTiming,
) {
  const blocks = primaryBlocksAt(primaryInfo(missionOf(battle, side)), round, 'all')
  const counts = effectivePrimaryCounts(
    blocks,
    roundTicks(battle, side, round),
    missionLimits(battle).primary,
  )
  const isOut = (block: PrimaryBlock) => primaryBlockTiming(block, round) === without
  const counted = blocks.map((block) => (isOut(block) ? { ...block, lines: [] } : block))
  const { inRound, atEnd } = linePoints(counted, counts)
  return { atEnd, all: Math.min(primaryRoundMost(battle, side), inRound) + atEnd }
}

/** What was entered for the round beside the points of the window. */
export function primaryBaseFor(battle: BattleSession, at: ScoringWindow): number {
  const entered = enteredRounds(battle, at.side)[at.round - 1] ?? 0
  // The cap of the round may have cut what the other lines give.
  return entered === tickedPoints(battle, at).all
    ? tickedPoints(battle, at, at.window).all
    : Math.max(0, entered - (windowPointsOf(battle, at) ?? 0))
}

/** What the round holds of the end of the battle, also where a score for the whole round stands for it. */
function givenAtEnd(battle: BattleSession, at: Pick<ScoringWindow, 'round' | 'side'>): number {
  const given = windowPointsOf(battle, { ...at, window: 'endgame' })
  return given === null ? tickedPoints(battle, at).atEnd : (given ?? 0)
}

interface RoundScore {
  round: number
  side: Side
  window: PrimaryTiming | 'all'
}

/** The most that the mission gives in the round when one of its windows is scored, or all of it at once. */
export function primaryRoundLimit(battle: BattleSession, { round, side, window }: RoundScore): number {
  const mission = primaryInfo(missionOf(battle, side))
  const endsBattle = round >= LAST_ROUND && primaryBlocksAt(mission, round, 'endgame').length > 0
  if (window === 'endgame' || (window === 'all' && endsBattle)) return missionLimits(battle).primary
  return primaryRoundMost(battle, side) + givenAtEnd(battle, { round, side })
}

/** The most that the round can add to what the others hold. */
export function primaryRoundCap(battle: BattleSession, at: RoundScore): number {
  const others = battle[at.side].primary - primaryInRound(battle, at.side, at.round)
  return Math.min(Math.max(0, missionLimits(battle).primary - others), primaryRoundLimit(battle, at))
}
