import type { CompModel, Composition, SharedCap, WeaponGroup } from '../../../src/w40k/data/records.ts'
import { applySizeRules, effectiveMin } from '../../../src/w40k/lists/loadout/composition.ts'
import { groupCap } from '../../../src/w40k/lists/loadout/groups.ts'

const total = (numbers: number[]): number => numbers.reduce((sum, n) => sum + n, 0)

/** Drops limits that can never be reached because of the unit's sizes and its other limits. */
export function dropUnreachableCaps(composition: Composition, sizes: number[]): void {
  const { models, sharedCaps = [] } = composition
  /** The largest number of these models that the limits allow. */
  const most = (kinds: CompModel[], size: number, caps: SharedCap[] = []): number => {
    const alone = kinds.map((kind) => Math.min(size, applySizeRules(kind.max ?? size, kind.sizeRules, size)))
    const needed = models.filter((model) => !kinds.includes(model) && !model.fill && !model.beyondSize)
    const room = kinds.some((kind) => kind.beyondSize)
      ? Number.POSITIVE_INFINITY
      : size - total(needed.map((model) => effectiveMin(model, size)))
    const limited = caps.flatMap(({ max, models: capped = [], sizeRules }, i) => {
      const others = kinds.filter(({ name }) => !capped.includes(name))
      if (others.length === kinds.length) return []
      return applySizeRules(max, sizeRules, size) + most(others, size, caps.slice(i + 1))
    })
    return Math.min(total(alone), room, ...limited)
  }
  const picks = ({ options = [] }: SharedCap, size: number): number => {
    const isCounted = (model: CompModel, { name, options: offered }: WeaponGroup) =>
      options.some(
        (pick) =>
          pick.model === model.name &&
          (pick.group ?? name) === name &&
          offered.some((option) => option.name === pick.option),
      )
    return total(
      models.flatMap((model) =>
        model.weaponGroups
          .filter((group) => isCounted(model, group))
          .map((group) => groupCap(group, most([model], size))),
      ),
    )
  }
  const widestFirst = (a: SharedCap, b: SharedCap) => (b.models?.length ?? 0) - (a.models?.length ?? 0)
  let kept = sharedCaps
  for (const cap of [...sharedCaps].reverse().sort(widestFirst)) {
    const others = kept.filter((other) => other !== cap)
    const kinds = models.filter(({ name }) => cap.models?.includes(name))
    const isReached = sizes.some(
      (size) => most(kinds, size, others) + picks(cap, size) > applySizeRules(cap.max, cap.sizeRules, size),
    )
    if (!isReached) kept = others
  }
  if (kept.length) composition.sharedCaps = kept
  else delete composition.sharedCaps
}
