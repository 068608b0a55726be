import { memoize } from '@/basics/memoize'
import type { CompModel, Composition, SharedCap, SizeRule } from '@/w40k/data/records'
import type { PickMap } from '../records'
import {
  applySizeRules,
  type ComposedUnit,
  fillsRestOfUnit,
  type LoadoutChoices,
  type OptionPlace,
} from './composition'
import { isPickOne } from './groups'
import { optKey } from './nameKeys'

/** How many models of the type the unit can have, given its other models. */
export function effectiveMax(model: CompModel, { composition, size, comp }: ComposedUnit): number {
  if (fillsRestOfUnit(composition, model)) return size
  let max = applySizeRules(model.max ?? size, model.sizeRules, size)
  if (model.groupKey) {
    let room = model.groupMax ?? max
    for (const other of composition.models) {
      if (other.groupKey === model.groupKey && other.name !== model.name) room -= comp.counts[other.name] ?? 0
    }
    max = Math.min(max, room)
  }
  for (const cap of sharedCapsOf(composition)) {
    if (!cap.models.includes(model.name)) continue
    max = Math.min(max, capMax(cap, size) - capUsage(cap, comp, { model: model.name }))
  }
  return Math.max(0, max)
}

type CapEntry = NonNullable<SharedCap['options']>[number]

/** A shared cap, with the keys of all options that count against it. */
export interface ResolvedSharedCap {
  key: string
  max: number
  sizeRules?: SizeRule[]
  models: readonly string[]
  /** The options that count against the cap, by model type. */
  picks: readonly { model: string; keys: readonly string[] }[]
}

function capContributorKeys(composition: Composition, entry: CapEntry): string[] {
  const model = composition.models.find((candidate) => candidate.name === entry.model)
  const keys = (model?.weaponGroups ?? [])
    .filter((group) => entry.group === undefined || group.name === entry.group)
    .flatMap((group) => group.options.filter((option) => option.name === entry.option).map(optKey))
  return keys.length ? keys : [entry.option]
}

export const sharedCapsOf = memoize((composition: Composition): readonly ResolvedSharedCap[] =>
  (composition.sharedCaps ?? []).map((cap) => {
    const keys = new Map<string, Set<string>>()
    for (const entry of cap.options ?? []) {
      const known = keys.get(entry.model) ?? new Set()
      for (const key of capContributorKeys(composition, entry)) known.add(key)
      keys.set(entry.model, known)
    }
    const picks = [...keys].map(([model, counted]) => ({ model, keys: [...counted] }))
    return { key: cap.key, max: cap.max, sizeRules: cap.sizeRules, models: cap.models ?? [], picks }
  }),
)

export const capMax = (cap: ResolvedSharedCap, size: number): number =>
  applySizeRules(cap.max, cap.sizeRules, size)

export const sharedCapCountsOption = (cap: ResolvedSharedCap, modelName: string, key: string): boolean =>
  cap.picks.some((entry) => entry.model === modelName && entry.keys.includes(key))

/** How much of a cap these picks of a model type use up. */
export function capPicks(cap: ResolvedSharedCap, modelName: string, picks: Readonly<PickMap>): number {
  let sum = 0
  for (const entry of cap.picks) {
    if (entry.model === modelName) for (const key of entry.keys) sum += picks[key] ?? 0
  }
  return sum
}

/**
 * How much of the cap is used. To leave out the models of one type, pass `model`. To leave out only their picks of one
 * option, pass `key` too.
 */
export function capUsage(
  cap: ResolvedSharedCap,
  { counts, weapons, inst }: LoadoutChoices,
  { model, key }: { model?: string; key?: string } = {},
): number {
  let used = 0
  for (const name of cap.models) if (key !== undefined || name !== model) used += counts[name] ?? 0
  for (const entry of cap.picks) {
    const models = inst?.[entry.model]
    const maps = models?.length ? models : [weapons[entry.model] ?? {}]
    for (const counted of entry.keys) {
      if (entry.model === model && counted === key) continue
      for (const picks of maps) used += picks[counted] ?? 0
    }
  }
  return used
}

/** The most copies of an option that shared caps allow for one model type. */
export function optSharedRoom({ composition, size, comp }: ComposedUnit, model: string, key: string): number {
  let room = Number.POSITIVE_INFINITY
  for (const cap of sharedCapsOf(composition)) {
    if (!sharedCapCountsOption(cap, model, key)) continue
    room = Math.min(room, capMax(cap, size) - capUsage(cap, comp, { model, key }))
  }
  return Math.max(0, room)
}

/** The choices as if the group's other options were already swapped for this one. */
function swappedFor(comp: LoadoutChoices, { model, group, key }: OptionPlace): LoadoutChoices {
  if (!isPickOne(group)) return comp
  const others = new Set(group.options.map(optKey))
  others.delete(key)
  const kept = Object.entries(comp.weapons[model] ?? {}).filter(([picked]) => !others.has(picked))
  return { ...comp, weapons: { ...comp.weapons, [model]: Object.fromEntries(kept) } }
}

/** The most copies of an option that one model type can swap in under shared caps. */
export const optionSwapRoom = (unit: ComposedUnit, place: OptionPlace): number =>
  unit.composition.sharedCaps?.length
    ? optSharedRoom({ ...unit, comp: swappedFor(unit.comp, place) }, place.model, place.key)
    : Number.POSITIVE_INFINITY
