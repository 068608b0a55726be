import type { SecondaryMode, TickCounts } from '@/w40k/battle/records'
import { LAST_ROUND } from '@/w40k/battle/rules/positions'
import { lineKey, primaryBlocksAt, primaryInfo, primaryTurnCap } from '@/w40k/battle/rules/primaryMissions'
import { activeVariant, secondaryInfo, secondaryPerTurnCap } from '@/w40k/battle/rules/secondaryCards'
import { PRIMARY_MAX, type PrimaryBlock, type PrimaryLine } from '@/w40k/data/missions'

/** The printed scoring of a card, or of a mission in one round, as lines that players tick, pick or count. */
export interface ScoringForm {
  blocks: readonly PrimaryBlock[]
  /** The most that it gives. */
  cap: number
  /** Holds what is scored at the end of the battle. */
  endgame?: boolean
}

/** One block. Its lines exclude each other, unless the card adds them up or counts items. */
export function secondaryForm(name: string, mode: SecondaryMode): ScoringForm | undefined {
  const { scoring = [], additive } = activeVariant(secondaryInfo(name), mode) ?? {}
  if (!scoring.length) return undefined
  const alt = !additive && !scoring.some(({ per }) => per)
  const lines = scoring.map(({ label, vp, per }) => ({ text: label, vp, per }))
  return { blocks: [{ round: '', alt, lines }], cap: secondaryPerTurnCap(name, mode) }
}

export function primaryForm(mission: string, round: number): ScoringForm | undefined {
  const info = primaryInfo(mission)
  const blocks = primaryBlocksAt(info, round, 'all')
  if (!blocks.length) return undefined
  const endgame = round >= LAST_ROUND && primaryBlocksAt(info, round, 'endgame').length > 0
  return { blocks, cap: endgame ? PRIMARY_MAX : primaryTurnCap(info), endgame }
}

export const isCounted = ({ per, cumulative }: PrimaryLine): boolean => Boolean(per || cumulative)

/** How high a line can be counted: as far as the cap, and one step past it where they don't meet. */
export const lineMax = (line: PrimaryLine, cap: number): number =>
  isCounted(line) ? Math.max(1, Math.ceil(cap / line.vp)) : 1

export function pointsOf({ blocks, cap }: ScoringForm, counts: TickCounts): number {
  const sums = blocks.flatMap(({ lines }, b) => lines.map(({ vp }, l) => vp * (counts[lineKey(b, l)] ?? 0)))
  return Math.min(
    cap,
    sums.reduce((sum, vp) => sum + vp, 0),
  )
}

/** Ticks one of the lines that exclude each other, or clears the one that is ticked. */
export function pickLine({ blocks }: ScoringForm, counts: TickCounts, b: number, picked: number): TickCounts {
  const others = blocks[b]?.lines.map((_, l) => [lineKey(b, l), 0]) ?? []
  const key = lineKey(b, picked)
  return { ...counts, ...Object.fromEntries(others), [key]: counts[key] === 1 ? 0 : 1 }
}

/** What is ticked on a card whose score alone tells it: one with a single line, or with one line that counts. */
export function impliedCounts({ blocks, cap }: ScoringForm, score: number): TickCounts | undefined {
  const [block, ...more] = blocks
  if (!block || more.length) return undefined
  const { alt, lines } = block
  if (alt) return Object.fromEntries(lines.map(({ vp }, l) => [lineKey(0, l), vp === score ? 1 : 0]))
  const [line, ...others] = lines
  if (!line || others.length) return undefined
  return { [lineKey(0, 0)]: Math.min(lineMax(line, cap), Math.floor(score / line.vp)) }
}
