import type { Side } from '@/battle/sides'
import {
  DEFAULT_PRIMARY_CAP,
  PRIMARY_ROUND_MAX,
  type PrimaryBlock,
  type PrimaryLine,
  type PrimaryMission,
} from '@/w40k/data/missions'
import { deckMissionByName } from '@/w40k/data/primaryMissions'
import { patrolMissionInfo } from '@/w40k/lists/formats/patrols'
import type { BattleSession, ScoringTickCounts } from '../../records'
import { LAST_ROUND } from '../positions'

export const missionOf = (battle: BattleSession, side: Side): string =>
  (side === 'me' ? battle.primaryMission : battle.opponentPrimaryMission) ?? ''

/** How a mission scores; undefined if the app doesn't know it. */
export const primaryInfo = (name: string): PrimaryMission | undefined =>
  deckMissionByName(name) ?? patrolMissionInfo(name)

/** Maximum points per round, not counting what is scored at the end of the battle. */
export const primaryRoundCap = (mission: PrimaryMission | undefined): number =>
  Math.min(mission?.perTurnCap ?? DEFAULT_PRIMARY_CAP, PRIMARY_ROUND_MAX)

// ---- When a block of a mission scores ----

/** Mission decks print "End of battle", Combat Patrols "End of the battle". */
const END_OF_BATTLE = /end of (?:the )?battle(?! round)/i

/**
 * Words in the heading of a mission's scoring block, such as "Second battle round onwards", and the rounds that they
 * stand for. The first match counts.
 */
const ROUNDS_IN_WORDS: readonly [words: RegExp, applies: (round: number) => boolean][] = [
  [/any battle round/, () => true],
  [END_OF_BATTLE, (round) => round >= LAST_ROUND],
  [/fifth/, (round) => round === 5],
  [/fourth battle round onwards/, (round) => round >= 4],
  [/second to fourth/, (round) => round >= 2 && round <= 4],
  [/second (?:&|and) third/, (round) => round === 2 || round === 3],
  [/second battle round onwards/, (round) => round >= 2],
  [/first (?:&|and) second/, (round) => round <= 2],
  [/first/, (round) => round === 1],
]

export function primaryBlockApplies(heading: string, round: number): boolean {
  const words = heading.toLowerCase()
  return ROUNDS_IN_WORDS.find(([pattern]) => pattern.test(words))?.[1](round) ?? true
}

const primaryBlockAppliesIn = (block: PrimaryBlock, round: number): boolean =>
  block.rounds?.length ? block.rounds.includes(round) : primaryBlockApplies(block.round, round)

const isEndOfBattleBlock = ({ round }: Pick<PrimaryBlock, 'round'>): boolean => END_OF_BATTLE.test(round)

export type PrimaryTiming = NonNullable<PrimaryBlock['timing']>

export function primaryBlockTiming(block: PrimaryBlock, round: number): PrimaryTiming {
  const { timing, r5Turn, when = '' } = block
  const isLast = round === LAST_ROUND
  if (timing) return timing === 'command' && r5Turn && isLast ? 'turn' : timing
  if (isEndOfBattleBlock(block)) return 'endgame'
  const movesToTurnEnd = isLast && /fifth battle round/i.test(when)
  return /command phase/i.test(when) && !movesToTurnEnd ? 'command' : 'turn'
}

export const primaryBlocksAt = (
  mission: PrimaryMission | undefined,
  round: number,
  timing: PrimaryTiming | 'all',
): PrimaryBlock[] =>
  (mission?.blocks ?? []).filter(
    (block) =>
      primaryBlockAppliesIn(block, round) &&
      (timing === 'all' || primaryBlockTiming(block, round) === timing),
  )

// ---- Ticked lines of a mission's scoring form ----

/**
 * Key of a line in a scoring form. `block`: index of the line's block in the form; `line`: the line's index in that
 * block.
 */
export const scoringLineKey = (block: number, line: number): string => `${block}-${line}`

/** Index of the earlier line to which the cumulative line at `place` adds points; undefined for other lines. */
function primaryLineBase(lines: readonly PrimaryLine[], place: number): number | undefined {
  if (!lines[place]?.cumulative) return undefined
  const base = lines.slice(0, place).findLastIndex(({ cumulative }) => !cumulative)
  return base < 0 ? undefined : base
}

const baseCount = (block: number, base: number, counts: ScoringTickCounts) =>
  counts[scoringLineKey(block, base)] ?? 0

export function primaryLineOpen(
  block: PrimaryBlock,
  blockPlace: number,
  linePlace: number,
  counts: ScoringTickCounts,
): boolean {
  const base = primaryLineBase(block.lines, linePlace)
  return base === undefined || baseCount(blockPlace, base, counts) > 0
}

/** How often the line can be ticked. */
export function primaryLineMax(
  { lines }: PrimaryBlock,
  blockPlace: number,
  linePlace: number,
  counts: ScoringTickCounts,
  cap: number,
): number {
  const line = lines[linePlace]
  if (!line?.per) return 1
  const most = Math.max(1, Math.ceil(cap / line.vp))
  const base = primaryLineBase(lines, linePlace)
  if (base === undefined || !lines[base]?.per) return most
  return Math.min(most, Math.max(0, baseCount(blockPlace, base, counts) - (line.butOne ? 1 : 0)))
}

/** Removes the ticks of lines whose requirement isn't met, and limits the others to the line's maximum. */
export function effectivePrimaryCounts(
  blocks: readonly PrimaryBlock[],
  counts: ScoringTickCounts,
  cap: number = PRIMARY_ROUND_MAX,
): ScoringTickCounts {
  const effective: Record<string, number> = {}
  blocks.forEach((block, b) => {
    block.lines.forEach((_, l) => {
      const count = counts[scoringLineKey(b, l)] ?? 0
      if (count > 0 && primaryLineOpen(block, b, l, effective))
        effective[scoringLineKey(b, l)] = Math.min(count, primaryLineMax(block, b, l, effective, cap))
    })
  })
  return effective
}

/** Points of the ticked lines, split into those for the round and those for the end of the battle. */
export function tickedLinePoints(blocks: readonly PrimaryBlock[], counts: ScoringTickCounts) {
  const points = { inRound: 0, atEnd: 0 }
  blocks.forEach((block, b) => {
    const part = primaryBlockTiming(block, LAST_ROUND) === 'endgame' ? 'atEnd' : 'inRound'
    block.lines.forEach(({ vp }, l) => {
      points[part] += vp * (counts[scoringLineKey(b, l)] ?? 0)
    })
  })
  return points
}
