/*
 * Defines the effects that can be written for a custom honour or a scar, the choices allowed for
 * them, and the code that checks and converts them. cleanEffect reduces stored input to the
 * allowed choices. statDeltaOf then turns its improvement steps into signed differences for a
 * StatMod. The option lists serve as both labels and validation, so removing an option also
 * discards it from effects that already use it.
 */
import type { TurnKind } from '@/datasheets/turns'
import { tr, trc } from '@/i18n/tr'
import type { StatKey, StatMod } from '@/w40k/data/records'
import { LOWER_IS_BETTER } from './characteristics'

/**
 * Labels are functions, so translation happens when a label is requested and not when the module
 * loads.
 */
export const EFFECT_STATS: readonly { key: StatKey; label: () => string }[] = [
  { key: 'M', label: () => trc('stat', 'Move') },
  { key: 'T', label: () => trc('stat', 'Toughness') },
  { key: 'Sv', label: () => trc('stat', 'Save') },
  { key: 'W', label: () => trc('stat', 'Wounds') },
  { key: 'Ld', label: () => trc('stat', 'Leadership') },
  { key: 'OC', label: () => trc('stat', 'Objective Control') },
]
export const STEP_LIMIT = 3
/**
 * Matched strictly by cleanEffect: the number 5 is kept, while 2 or the string '5' is dropped.
 */
export const INVULN_OFFERS: readonly number[] = [6, 5, 4, 3]
export const FNP_OFFERS: readonly number[] = [6, 5, 4]

export type EffectMoment = 'battle' | 'command' | 'movement' | 'shooting' | 'charge' | 'fight'
export type EffectTurn = TurnKind

/**
 * This order is also the order of moments in a cleaned effect.
 */
export const EFFECT_MOMENTS: readonly { id: EffectMoment; label: () => string }[] = [
  { id: 'battle', label: () => tr('Start of Battle') },
  { id: 'command', label: () => tr('Command') },
  { id: 'movement', label: () => tr('Movement') },
  { id: 'shooting', label: () => tr('Shooting') },
  { id: 'charge', label: () => tr('Charge') },
  { id: 'fight', label: () => tr('Fight') },
]
export const EFFECT_TURNS: readonly { id: EffectTurn; label: () => string }[] = [
  { id: 'your', label: () => trc('turn', 'Your Turn') },
  { id: 'opponent', label: () => tr('Opponent’s Turn') },
  { id: 'either', label: () => tr('Both Turns') },
]

export interface CustomEffect {
  /** Positive steps are improvements, even if a lower value is better. */
  stats?: Partial<Record<StatKey, number>>
  invuln?: number
  fnp?: number
  moments?: EffectMoment[]
  /**
   * Present only if it differs from 'your', so readers must treat a missing value as 'your'.
   */
  turn?: EffectTurn
}

/** Clamps the effect to its limits; undefined if nothing is left of it. */
export function cleanEffect(effect: CustomEffect | null | undefined): CustomEffect | undefined {
  if (!effect) return undefined
  const { invuln, fnp, turn } = effect
  const clean: CustomEffect = {}
  const stats: CustomEffect['stats'] = {}
  for (const { key } of EFFECT_STATS) {
    // Fractions are cut off and anything that isn't a number becomes 0, which is skipped. With a
    // limit of 3, 2.7 gives 2, 5 gives 3 and -9 gives -3.
    const step = Math.trunc(Number(effect.stats?.[key])) || 0
    if (step) stats[key] = Math.max(-STEP_LIMIT, Math.min(STEP_LIMIT, step))
  }
  if (Object.keys(stats).length) clean.stats = stats
  if (invuln !== undefined && INVULN_OFFERS.includes(invuln)) clean.invuln = invuln
  if (fnp !== undefined && FNP_OFFERS.includes(fnp)) clean.fnp = fnp
  const chosen: readonly unknown[] = Array.isArray(effect.moments) ? effect.moments : []
  // Filtering the known moments, rather than the input, removes duplicates and unknown values and
  // fixes the order.
  const moments = EFFECT_MOMENTS.map(({ id }) => id).filter((id) => chosen.includes(id))
  if (moments.length) clean.moments = moments
  const turns = EFFECT_TURNS.some(({ id }) => id === turn) && turn !== 'your'
  // The start of the battle has no choice of turn, so `turn` is dropped if that is the only
  // moment.
  if (turns && moments.some((id) => id !== 'battle')) clean.turn = turn
  return Object.keys(clean).length ? clean : undefined
}

export function statDeltaOf(stats: CustomEffect['stats']): StatMod['statDelta'] {
  const steps = Object.entries(stats ?? {}).filter(([, step]) => Number.isFinite(step) && step !== 0)
  if (!steps.length) return undefined
  // If LOWER_IS_BETTER contains Sv but not M, the steps { Sv: 1, M: 2 } become { Sv: -1, M: 2 }.
  return Object.fromEntries(steps.map(([key, step]) => [key, LOWER_IS_BETTER.has(key) ? -step : step]))
}
