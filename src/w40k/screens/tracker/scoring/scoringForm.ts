import type { ScoringTickCounts, SecondaryMode } from '@/w40k/battle/records'
import {
  effectivePrimaryCounts,
  primaryBlocksAt,
  primaryInfo,
  primaryLineMax,
  primaryRoundCap,
  scoringLineKey,
  tickedLinePoints,
} from '@/w40k/battle/rules/cards/primaryMissions'
import { activeVariant, secondaryInfo, secondaryPerTurnCap } from '@/w40k/battle/rules/cards/secondaryCards'
import { LAST_ROUND } from '@/w40k/battle/rules/positions'
import { PRIMARY_MAX, type PrimaryBlock } from '@/w40k/data/missions'
import type { TurnEnd } from '@/w40k/data/secondaryCards'

/** The printed scoring of a card, or of a mission in one round, as lines that players tick, pick or count. */
export interface ScoringForm {
  blocks: readonly PrimaryBlock[]
  /** The most points that the form can give. */
  cap: number
  /** Limit for points scored during the round. Points for the end of the battle come on top. */
  turnCap?: number
  /** A single line can be ticked up to this many points, even if fewer are left to score. Defaults to `cap`. */
  countCap?: number
  /** Whether some lines are scored at the end of the battle. */
  endgame?: boolean
}

/**
 * The scoring lines of a secondary card. With `ended`, only those that can score at the end of that turn: the holder's
 * own or the opponent's.
 */
export function secondaryForm(name: string, mode: SecondaryMode, ended?: TurnEnd): ScoringForm | undefined {
  const { scoring: all = [], additive } = activeVariant(secondaryInfo(name), mode) ?? {}
  const scoring = all.filter(({ end }) => !end || !ended || end === ended)
  if (!scoring.length) return undefined
  const alt = !additive && !scoring.some(({ per }) => per)
  const lines = scoring.map(({ label, vp, per, cumulative }) => ({ text: label, vp, per, cumulative }))
  return { blocks: [{ round: '', alt, lines }], cap: secondaryPerTurnCap(name, mode) }
}

export function primaryRoundForm(mission: string, round: number): ScoringForm | undefined {
  const info = primaryInfo(mission)
  const blocks = primaryBlocksAt(info, round, 'all')
  if (!blocks.length) return undefined
  const endgame = round >= LAST_ROUND && primaryBlocksAt(info, round, 'endgame').length > 0
  const turnCap = primaryRoundCap(info)
  return { blocks, cap: endgame ? PRIMARY_MAX : turnCap, turnCap, endgame }
}

/** Leaves out ticks that can't count, such as extra points for three objectives if only two are held. */
export const effectiveTicks = (
  { blocks, cap, countCap = cap }: ScoringForm,
  ticked: ScoringTickCounts,
): ScoringTickCounts => effectivePrimaryCounts(blocks, ticked, countCap)

export function pointsOfForm(form: ScoringForm, ticked: ScoringTickCounts): number {
  const { blocks, cap, turnCap = cap } = form
  const { inRound, atEnd } = tickedLinePoints(blocks, effectiveTicks(form, ticked))
  return Math.min(cap, Math.min(turnCap, inRound) + atEnd)
}

/** Ticks one of several alternative lines and clears the others, or clears the line if it was ticked. */
export function pickLine(
  { blocks }: ScoringForm,
  counts: ScoringTickCounts,
  b: number,
  picked: number,
): ScoringTickCounts {
  const others = blocks[b]?.lines.map((_, l) => [scoringLineKey(b, l), 0]) ?? []
  const key = scoringLineKey(b, picked)
  return { ...counts, ...Object.fromEntries(others), [key]: counts[key] === 1 ? 0 : 1 }
}

/**
 * Ticks or clears a line. Ticking "two objectives" also ticks "one objective" above it. Clearing "one objective" clears
 * both.
 */
export function tickLine(
  { blocks }: ScoringForm,
  counts: ScoringTickCounts,
  b: number,
  ticked: number,
): ScoringTickCounts {
  const lines = blocks[b]?.lines ?? []
  const on = !counts[scoringLineKey(b, ticked)]
  let [first, last] = [ticked, ticked]
  if (on) while (lines[first]?.includesAbove) first--
  else while (lines[last + 1]?.includesAbove) last++
  const changed = lines.flatMap((_, l) => (l >= first && l <= last ? [[scoringLineKey(b, l), +on]] : []))
  return { ...counts, ...Object.fromEntries(changed) }
}

/**
 * The ticks to show for a card's score, which may have been typed as a number. If the number doesn't tell which lines
 * scored, the stored ticks stay.
 */
export function shownTicks(
  form: ScoringForm,
  ticked: ScoringTickCounts,
  score: number,
  most = form.cap,
): ScoringTickCounts {
  const [block, ...more] = form.blocks
  if (!block || more.length) return ticked
  const { alt, lines } = block
  if (alt) return Object.fromEntries(lines.map(({ vp }, l) => [scoringLineKey(0, l), vp === score ? 1 : 0]))
  const [line, ...others] = lines
  if (!line || others.length || Math.min(most, pointsOfForm(form, ticked)) === score) return ticked
  return {
    [scoringLineKey(0, 0)]: Math.min(primaryLineMax(block, 0, 0, {}, form.cap), Math.floor(score / line.vp)),
  }
}
