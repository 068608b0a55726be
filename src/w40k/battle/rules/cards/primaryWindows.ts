import { isSame } from '@/basics/fields'
import type { Side } from '@/battle/sides'
import type { PrimaryBlock } from '@/w40k/data/missions'
import type { BattleSession, SessionPatch, TickCounts } from '../../records'
import { hasMissionCards, missionLimits } from '../formats/gameTypes'
import { LAST_ROUND } from '../positions'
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

/** What the window has given, unless a score for the whole round has taken its place since. */
export const windowPointsOf = (battle: BattleSession, at: ScoringWindow): number | undefined =>
  battle.windowPoints?.[windowKey(at)]

type ScoringRound = Pick<ScoringWindow, 'round' | 'side'>

/** Under which the battle keeps what is ticked for the whole round at once. */
const roundKey = ({ round, side }: ScoringRound): string => [round, side].join('|')

const windowsOf = ({ round, side }: ScoringRound): ScoringWindow[] =>
  WINDOWS.map((window) => ({ round, side, window }))

/** Whether the window was asked for already, or has lines that are ticked for the whole round. */
export function isAnswered(battle: BattleSession, at: ScoringWindow): boolean {
  const { round, side, window } = at
  if (battle.ticks?.[windowKey(at)]) return true
  const blocks = primaryBlocksAt(primaryInfo(missionOf(battle, side)), round, 'all')
  const counts = effectivePrimaryCounts(blocks, battle.ticks?.[roundKey(at)] ?? {})
  const isTicked = (block: PrimaryBlock, b: number) => block.lines.some((_, l) => counts[lineKey(b, l)])
  return blocks.some((block, b) => primaryBlockTiming(block, round) === window && isTicked(block, b))
}

const nothingTicked = (keys: readonly string[]) => Object.fromEntries(keys.map((key) => [key, {}]))

/**
 * A score for the whole round, with what is ticked for it, takes the place of those of its windows. `typed`: one that was
 * entered as a number, beside the ticks.
 */
export function wholeRoundPatch(
  battle: BattleSession,
  at: ScoringRound,
  ticked: TickCounts,
  typed?: number,
): SessionPatch {
  const { ticks = {}, windowPoints = {} } = battle
  const keys = windowsOf(at).map(windowKey)
  const others = Object.entries(windowPoints).filter(([key]) => ![...keys, roundKey(at)].includes(key))
  const isOther = typed !== undefined && typed !== tickedPoints(battle, at).all
  return {
    ticks: { ...ticks, ...nothingTicked(keys.filter((key) => ticks[key])), [roundKey(at)]: ticked },
    windowPoints: { ...Object.fromEntries(others), ...(isOther && { [roundKey(at)]: typed }) },
  }
}

/** What was ticked for a mission says nothing of the one that has taken its place. What was answered stays so. */
export function ticksOfMissions(battle: BattleSession, before: BattleSession): BattleSession['ticks'] {
  const replaced = (['me', 'opponent'] as const).filter(
    (side) => missionOf(battle, side) !== missionOf(before, side),
  )
  const rounds = Array.from({ length: LAST_ROUND }, (_, at) => at + 1)
  const windows = replaced.flatMap((side) => rounds.flatMap((round) => windowsOf({ round, side })))
  const stale = windows.map(roundKey).filter((key) => before.ticks?.[key])
  const answered = windows.filter((at) => isAnswered(before, at)).map(windowKey)
  return { ...battle.ticks, ...nothingTicked([...stale, ...answered]) }
}

/** What is ticked for the whole round, also where its windows were scored one by one since. */
export function roundTicks(battle: BattleSession, side: Side, round: number): TickCounts {
  const mission = primaryInfo(missionOf(battle, side))
  const blocks = primaryBlocksAt(mission, round, 'all')
  const counts = WINDOWS.filter(
    (window) => windowPointsOf(battle, { round, side, window }) !== undefined,
  ).flatMap((window) => {
    const ticked = battle.ticks?.[windowKey({ round, side, window })]
    return primaryBlocksAt(mission, round, window).flatMap((block, b) =>
      block.lines.map((_, l) => [lineKey(blocks.indexOf(block), l), ticked?.[lineKey(b, l)] ?? 0]),
    )
  })
  return { ...battle.ticks?.[roundKey({ round, side })], ...Object.fromEntries(counts) }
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
function tickedPoints(battle: BattleSession, { round, side }: ScoringRound, without?: PrimaryTiming) {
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
  // Where nobody knows the mission's lines, its points are always those of the whole round.
  if (!primaryInfo(missionOf(battle, at.side))) return 0
  const entered = enteredRounds(battle, at.side)[at.round - 1] ?? 0
  const isTyped = battle.windowPoints?.[roundKey(at)] !== undefined
  // The cap of the round may have cut what the other lines give.
  return !isTyped && entered === tickedPoints(battle, at).all
    ? tickedPoints(battle, at, at.window).all
    : Math.max(0, entered - (windowPointsOf(battle, at) ?? 0))
}

/** What the round holds of the end of the battle. */
const givenAtEnd = (battle: BattleSession, at: ScoringRound): number =>
  windowPointsOf(battle, { ...at, window: 'endgame' }) ?? tickedPoints(battle, at).atEnd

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
