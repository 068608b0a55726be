/*
 * Works out how many extra wounds each model gets from its wargear, and groups models with equal
 * wounds. `woundsFromWargear` finds the chosen options that add wounds, and `extraWoundsByModel`
 * assigns them to models by position.
 */
import type { CompModel } from '@/w40k/data/records'
import { modelAlloc } from '@/w40k/lists/loadout/composition'
import { optKey } from '@/w40k/lists/loadout/nameKeys'
import type { PickMap, UnitComp } from '@/w40k/lists/records'

interface WoundGroup {
  wounds: number
  count: number
}

interface WoundsFromWargear {
  each: number
  n: number
  label?: string
}

export const woundsFromWargear = (model: CompModel, picks: Readonly<PickMap>): WoundsFromWargear[] =>
  model.weaponGroups
    .flatMap((group) => group.options)
    .flatMap((option) => {
      const n = picks[optKey(option)] ?? 0
      return option.addWounds && n > 0 ? [{ each: option.addWounds, n, label: option.statLabel }] : []
    })

/**
 * The extra wounds that wargear gives to each model. If the first model bears an Enhancement, the other models get such
 * wargear first.
 */
export function extraWoundsByModel(
  model: CompModel,
  { comp, count, hasBearer }: { comp: UnitComp; count: number; hasBearer: boolean },
): number[] {
  // Here the choices are stored for each model by its position, so nothing has to be shared out.
  if (model.perModel) {
    return Array.from({ length: count }, (_, at) =>
      woundsFromWargear(model, comp.inst?.[model.name]?.[at] ?? {}).reduce(
        (sum, { each, n }) => sum + each * n,
        0,
      ),
    )
  }
  const wounds = Array.from({ length: count }, () => 0)
  // One entry for each item, so that items can be dealt out one at a time.
  const given = woundsFromWargear(model, modelAlloc(model, comp)).flatMap(({ each, n }) =>
    Array.from({ length: n }, () => each),
  )
  given.forEach((each, turn) => {
    // Starts at the second model if the first is the bearer, and wraps around. With 3 models and 4
    // items of 1 wound, the positions are 1, 2, 0, 1, which gives [1, 2, 1].
    const at = (turn + (hasBearer ? 1 : 0)) % count
    wounds[at] = (wounds[at] ?? 0) + each
  })
  return wounds
}

/**
 * Wounds of [1, 2, 1] with the smallest first give two models with 1 and one with 2.
 */
export function woundGroupsOf(wounds: readonly number[], smallestFirst: boolean): WoundGroup[] {
  const counts = new Map<number, number>()
  for (const each of wounds) counts.set(each, (counts.get(each) ?? 0) + 1)
  return [...counts]
    .map(([each, count]) => ({ wounds: each, count }))
    .sort((a, b) => (smallestFirst ? a.wounds - b.wounds : b.wounds - a.wounds))
}
