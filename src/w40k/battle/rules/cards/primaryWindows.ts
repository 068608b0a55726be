import { isSameJson } from '@/basics/fields'
import type { Side } from '@/battle/sides'
import type { PrimaryBlock } from '@/w40k/data/missions'
import type { BattleSession, ScoringTickCounts, SessionPatch } from '../../records'
import { hasMissionCards, missionLimits } from '../formats/gameTypes'
import { LAST_ROUND } from '../positions'
import {
  effectivePrimaryCounts,
  missionOf,
  type PrimaryTiming,
  primaryBlocksAt,
  primaryBlockTiming,
  primaryInfo,
  primaryRoundCap,
  scoringLineKey,
  tickedLinePoints,
} from './primaryMissions'

// Scoring windows: the moments of a round at which a primary mission scores, and the points scored in each.

export interface ScoringWindow {
  round: number
  side: Side
  window: PrimaryTiming
}

const WINDOWS: readonly PrimaryTiming[] = ['command', 'turn', 'endgame']

/** Key under which the battle stores the window's points and ticks. */
export const scoringWindowKey = ({ round, side, window }: ScoringWindow): string =>
  [round, side, window].join('|')

/** Points scored in the window; undefined if there are none, or if a score for the whole round has replaced them. */
export const scoringWindowPoints = (battle: BattleSession, at: ScoringWindow): number | undefined =>
  battle.windowPoints?.[scoringWindowKey(at)]

type ScoringRound = Pick<ScoringWindow, 'round' | 'side'>

/** Key under which the battle stores the ticks and the typed points for a whole round. */
const roundKey = ({ round, side }: ScoringRound): string => [round, side].join('|')

const windowsOf = ({ round, side }: ScoringRound): ScoringWindow[] =>
  WINDOWS.map((window) => ({ round, side, window }))

/**
 * Whether the player has entered this scoring window's points, even if 0. Lines ticked for the whole round count, too.
 */
export function isScoringWindowAnswered(battle: BattleSession, at: ScoringWindow): boolean {
  const { round, side, window } = at
  if (battle.ticks?.[scoringWindowKey(at)]) return true
  const blocks = primaryBlocksAt(primaryInfo(missionOf(battle, side)), round, 'all')
  const counts = effectivePrimaryCounts(blocks, battle.ticks?.[roundKey(at)] ?? {})
  const isTicked = (block: PrimaryBlock, b: number) =>
    block.lines.some((_, l) => counts[scoringLineKey(b, l)])
  return blocks.some((block, b) => primaryBlockTiming(block, round) === window && isTicked(block, b))
}

const nothingTicked = (keys: readonly string[]) => Object.fromEntries(keys.map((key) => [key, {}]))

/**
 * Replaces the primary points of single moments of a round with one score for the whole round. `typed`: points entered
 * as a number, which may differ from those of the ticked lines.
 */
export function wholeRoundScorePatch(
  battle: BattleSession,
  at: ScoringRound,
  ticked: ScoringTickCounts,
  typed?: number,
): SessionPatch {
  const { ticks = {}, windowPoints = {} } = battle
  const keys = windowsOf(at).map(scoringWindowKey)
  const others = Object.entries(windowPoints).filter(([key]) => ![...keys, roundKey(at)].includes(key))
  const isOther = typed !== undefined && typed !== tickedPoints(battle, at).all
  return {
    ticks: { ...ticks, ...nothingTicked(keys.filter((key) => ticks[key])), [roundKey(at)]: ticked },
    windowPoints: { ...Object.fromEntries(others), ...(isOther && { [roundKey(at)]: typed }) },
  }
}

/**
 * Clears the lines ticked for a mission that has been replaced by another. Scores already asked for still count as
 * answered, so the player isn't asked again.
 */
export function ticksAfterMissionChange(
  battle: BattleSession,
  before: BattleSession,
): BattleSession['ticks'] {
  const replaced = (['me', 'opponent'] as const).filter(
    (side) => missionOf(battle, side) !== missionOf(before, side),
  )
  const rounds = Array.from({ length: LAST_ROUND }, (_, at) => at + 1)
  const windows = replaced.flatMap((side) => rounds.flatMap((round) => windowsOf({ round, side })))
  const stale = windows.map(roundKey).filter((key) => before.ticks?.[key])
  const answered = windows.filter((at) => isScoringWindowAnswered(before, at)).map(scoringWindowKey)
  return { ...battle.ticks, ...nothingTicked([...stale, ...answered]) }
}

/** How often each scoring line of the primary mission is ticked in the round. */
export function primaryTicksInRound(battle: BattleSession, side: Side, round: number): ScoringTickCounts {
  const mission = primaryInfo(missionOf(battle, side))
  const blocks = primaryBlocksAt(mission, round, 'all')
  const counts = WINDOWS.filter(
    (window) => scoringWindowPoints(battle, { round, side, window }) !== undefined,
  ).flatMap((window) => {
    const ticked = battle.ticks?.[scoringWindowKey({ round, side, window })]
    return primaryBlocksAt(mission, round, window).flatMap((block, b) =>
      block.lines.map((_, l) => [
        scoringLineKey(blocks.indexOf(block), l),
        ticked?.[scoringLineKey(b, l)] ?? 0,
      ]),
    )
  })
  return { ...battle.ticks?.[roundKey({ round, side })], ...Object.fromEntries(counts) }
}

export const primaryPointsInRound = (battle: BattleSession, side: Side, round: number): number =>
  battle.primaryByRound[side][round - 1] ?? 0

/** The points of each round, cut off where their total reaches the battle's limit. */
export function countedRoundPoints(battle: BattleSession, entered: readonly number[]): number[] {
  let left = missionLimits(battle).primary
  return entered.map((vp) => {
    const counted = Math.min(vp, left)
    left -= counted
    return counted
  })
}

/** Points of each round as entered, uncapped. If another phone has changed them, only the capped points are known. */
export function enteredRoundPoints(battle: BattleSession, side: Side): number[] {
  const counted = battle.primaryByRound[side]
  const entered = battle.primaryEntered?.[side]
  return entered && isSameJson(countedRoundPoints(battle, entered), counted) ? entered : counted
}

/**
 * The most that the mission can score in a round, not counting what is scored at the end of the battle. For missions
 * that the app has no cards for, only the battle's own limit applies.
 */
export const primaryRoundMax = (battle: BattleSession, side: Side): number =>
  hasMissionCards(battle)
    ? primaryRoundCap(primaryInfo(missionOf(battle, side)))
    : missionLimits(battle).primary

/** Points of the lines ticked in the round. `without`: a scoring window whose lines don't count. */
function tickedPoints(battle: BattleSession, { round, side }: ScoringRound, without?: PrimaryTiming) {
  const blocks = primaryBlocksAt(primaryInfo(missionOf(battle, side)), round, 'all')
  const counts = effectivePrimaryCounts(
    blocks,
    primaryTicksInRound(battle, side, round),
    missionLimits(battle).primary,
  )
  const isOut = (block: PrimaryBlock) => primaryBlockTiming(block, round) === without
  const counted = blocks.map((block) => (isOut(block) ? { ...block, lines: [] } : block))
  const { inRound, atEnd } = tickedLinePoints(counted, counts)
  return { atEnd, all: Math.min(primaryRoundMax(battle, side), inRound) + atEnd }
}

/** The round's points without those of this scoring window. */
export function primaryBaseFor(battle: BattleSession, at: ScoringWindow): number {
  // Without a scoring table, the mission has only one score per round.
  if (!primaryInfo(missionOf(battle, at.side))) return 0
  const entered = enteredRoundPoints(battle, at.side)[at.round - 1] ?? 0
  const isTyped = battle.windowPoints?.[roundKey(at)] !== undefined
  // If ticks explain the round's points, add up those of the other windows. Subtracting from a capped total could be
  // wrong.
  return !isTyped && entered === tickedPoints(battle, at).all
    ? tickedPoints(battle, at, at.window).all
    : Math.max(0, entered - (scoringWindowPoints(battle, at) ?? 0))
}

/** The part of the round's points that was scored for the end of the battle. */
const givenAtEnd = (battle: BattleSession, at: ScoringRound): number =>
  scoringWindowPoints(battle, { ...at, window: 'endgame' }) ?? tickedPoints(battle, at).atEnd

interface RoundScore {
  round: number
  side: Side
  window: PrimaryTiming | 'all'
}

/** The mission's limit for the round, plus any points for the end of the battle: those don't count towards it. */
export function primaryRoundLimit(battle: BattleSession, { round, side, window }: RoundScore): number {
  const mission = primaryInfo(missionOf(battle, side))
  const endsBattle = round >= LAST_ROUND && primaryBlocksAt(mission, round, 'endgame').length > 0
  if (window === 'endgame' || (window === 'all' && endsBattle)) return missionLimits(battle).primary
  return primaryRoundMax(battle, side) + givenAtEnd(battle, { round, side })
}

/** The most points that the round can have, given those of the other rounds. */
export function primaryPointsLeftForRound(battle: BattleSession, at: RoundScore): number {
  const others = battle[at.side].primary - primaryPointsInRound(battle, at.side, at.round)
  return Math.min(Math.max(0, missionLimits(battle).primary - others), primaryRoundLimit(battle, at))
}
