/*
 * Words what a choice offers and how many models may take it, at one unit size. The lookups by
 * size come first, and the texts are built on them: choiceAt for a single choice, sharedAt for a
 * limit seen from one of its choices, and sharedLimitNotes for a limit seen from the whole slot. A
 * size that isn't in a table means something different in each lookup, so they can't replace each
 * other.
 */
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import type {
  OptionChoice,
  OptionModel,
  SharedLimit,
  SizeLimit,
  SlotPool,
} from '@/w40k/datasheets/derived/options/records'
import { andShown, itemShown } from '@/w40k/datasheets/derived/options/wording'

// What a model can choose, and how many models may.

export interface ShownRule {
  name: string
  text: string
}

export interface ChoiceLine {
  label: string
  points?: number
  details: string[]
  rule?: string
  grants: ShownRule[]
}

export const translatedRule = (name: string, text: string): ShownRule => ({ name: tg(name), text: tg(text) })

/**
 * A table without a row for the size means that the unit can't have the model: with a row for 10
 * only, size 5 gives 0 and 0. The general bounds count only if there is no table.
 */
export function boundsAt({ bySize, min, max }: OptionModel, size: number): { min: number; max: number } {
  if (!bySize.length) return { min, max }
  return bySize.find(({ models }) => models === size) ?? { min: 0, max: 0 }
}

/**
 * Undefined means that no limit is stated for this size, whereas 0 forbids the choice.
 */
export const limitAtSize = (limits: readonly SizeLimit[], size: number) =>
  limits.find(({ models }) => models === size)?.max

export function choiceAt(choice: OptionChoice, size: number, more: readonly string[]): ChoiceLine {
  const { label, count, points, rule, grants } = choice
  const limit = limitAtSize(choice.limits, size)
  const own = limit === undefined || choice.limitIsPool ? [] : [limitWords(limit)]
  // Pooled limits are left out here, as is the choice's own limit if it comes from a pool.
  const shared = choice.shared
    .filter(({ pooled }) => !pooled)
    .map((other) => sharedAt(other, size, limit !== undefined))
  return {
    label: itemShown({ name: label, count }),
    ...(points !== undefined && { points }),
    details: [...new Set([...own, ...shared]), ...choice.notes, ...more],
    ...(rule && { rule: tg(rule) }),
    grants: grants.map(({ name, text }) => translatedRule(name, text)),
  }
}

function limitWords(limit: number): string {
  if (limit === 0) return tr('not at this size')
  return limit === 1 ? tr('1 model') : trn(limit, 'up to {n} model', 'up to {n} models')
}

/** Names the other choices that share the limit. `limited` means that a limit has already been stated. */
export function sharedAt(limit: SharedLimit, size: number, limited: boolean): string {
  const { oneSlot, withShown, allowance, bySize } = limit
  if (oneSlot) return tr('cannot be taken twice')
  const list = withShown.join(', ')
  // A 0 for this size must win over the allowance, hence `??`.
  const n = limitAtSize(bySize, size) ?? allowance
  if (allowance) return n ? tr('no more than {n} in total with {list}', { n, list }) : limitWords(0)
  return limited
    ? tr('shares that limit with {list}', { list })
    : tr('shares its allowance with {list}', { list })
}

export const sharedLimitNotes = (pools: readonly SlotPool[], size: number): string[] =>
  pools.map((pool) => poolAt(pool, size)).filter(Boolean)

function poolAt({ allowance, bySize, choices, alsoModels, wholeSlot }: SlotPool, size: number): string {
  const list = choices.map(tg).join(', ')
  if (!allowance) {
    return wholeSlot
      ? tr('The same weapon cannot be taken twice')
      : tr('{list}: cannot be taken twice', { list })
  }
  // Unlike in sharedAt, a size without a row gives no note, since the allowance can be text such
  // as "2 per unit".
  const n = limitAtSize(bySize, size)
  if (!n || n < 0) return ''
  if (!alsoModels?.length) return tr('No more than {n} in total across {list}', { n, list })
  return tr('No more than {n} in total across {list}, shared with the {models}', {
    n,
    list,
    models: andShown(alsoModels.map(tg)),
  })
}
