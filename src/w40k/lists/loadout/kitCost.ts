/*
 * Prices a loadout's wargear from the datasheet's price rows, and collects the keys of everything
 * in a composition that such a row can match. Names on both sides are compared through the same
 * cost key. Models and their fixed kit are charged per fielded model, options per pick.
 */
import { memoize } from '@/basics/memoize'
import type { Composition, WargearPrice } from '@/w40k/data/records'
import { modelAlloc } from './composition'
import type { MaybeComposition, SavedLoadout } from './fieldedModels'
import { costKey, optKey } from './nameKeys'

const pricedKeys = memoize((composition: Composition): ReadonlySet<string> => {
  const names = composition.models.flatMap((model) => [
    model.name,
    ...model.fixedWeapons.map((weapon) => weapon.name),
    ...(model.fixedAbilities ?? []).map((fixed) => fixed.name),
    ...model.weaponGroups.flatMap((group) => group.options.map((option) => option.name)),
  ])
  return new Set(names.map(costKey))
})
const noKeys: ReadonlySet<string> = new Set()

/** Keys of the models and wargear whose points are part of the loadout's price. */
export const compositionPricedKeys = (composition: MaybeComposition): ReadonlySet<string> =>
  composition ? pricedKeys(composition) : noKeys

/** The points for all priced wargear in a legal loadout. */
export function wargearCost(
  composition: MaybeComposition,
  comp: SavedLoadout,
  prices: readonly WargearPrice[] | undefined,
): number {
  if (!composition || !comp || !prices?.length) return 0
  // If two rows share a key, the later one's points win.
  const byKey = new Map(prices.map((row) => [costKey(row.name), row.points]))
  const price = (name: string): number => byKey.get(costKey(name)) ?? 0
  let total = 0
  for (const model of composition.models) {
    const n = comp.counts[model.name] ?? 0
    const options = model.weaponGroups.flatMap((group) => group.options)
    const optionKeys = new Set(options.map((option) => costKey(option.name)))
    for (const name of new Set(model.fixedWeapons.map((weapon) => weapon.name))) {
      // A fixed weapon that is also an option is charged through its picks instead, so it isn't
      // paid for twice. With 5 models, 2 picks and 10 points each, that gives 20 rather than 70.
      if (!optionKeys.has(costKey(name))) total += price(name) * n
    }
    for (const fixed of model.fixedAbilities ?? []) total += price(fixed.name) * n
    total += price(model.name) * n
    const picks = modelAlloc(model, comp)
    for (const option of options) total += price(option.name) * (picks[optKey(option)] ?? 0)
  }
  return total
}
