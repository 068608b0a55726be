import { remember } from '@/basics/remember'
import type {
  CompModel,
  Composition,
  SharedCap,
  SizeRule,
  WeaponGroup,
  WeaponOption,
} from '@/w40k/data/records'
import type { PickMap, UnitComp } from '../records'

// ---- Name keys: every matching of names goes through one of these ----

/** Names repeat endlessly while lists are priced and drawn, so each is folded once. */
function remembered(fold: (text: string) => string): (text: string) => string {
  const known = new Map<string, string>()
  return (text) => {
    let key = known.get(text)
    if (key === undefined) {
      key = fold(text)
      known.set(text, key)
    }
    return key
  }
}

const collapse = (text: string): string => text.replace(/\s+/g, ' ').trim()

export const optKey = (option: Pick<WeaponOption, 'key' | 'name'>): string => option.key ?? option.name

/** Prices. */
export const costKey = remembered((text) => collapse(text.toLowerCase().replace(/’/g, "'")))

/** Weapon counts: neither the profile nor a plural tells two weapons apart. */
export const weaponKey = remembered((text) =>
  collapse(
    text
      .replace(/^➤\s*/, '')
      .replace(/\s[–-]\s[\s\S]*$/, '')
      .toLowerCase()
      .replace(/’/g, "'"),
  ).replace(/s$/, ''),
)

/** Carried weapons, profile by profile. */
export const displayWeaponKey = remembered((text) =>
  collapse(
    text
      .replace(/^[➤»]\s*/, '')
      .toLowerCase()
      .replace(/[’‘`]/g, "'")
      .replace(/[–—]/g, '-')
      .replace(/\s*&\s*/g, ' and ')
      .replace(/[-_]/g, ' ')
      .replace(/^the\s+/, ''),
  ),
)

/** Carried weapons, all profiles of one together. */
export const displayWeaponBase = remembered((text) => displayWeaponKey(text.replace(/\s[–—-]\s[\s\S]*$/, '')))

export const carriedBaseKey = (text: string): string => `base:${displayWeaponBase(text)}`

/** What an option requires or excludes. */
export const reqKey = remembered((text) => collapse(text.toLowerCase().replace(/[’‘]/g, "'")))

/** Model names of saved loadouts. */
export const foldModelName = remembered((text) =>
  collapse(
    text
      .toLowerCase()
      .replace(/\s*\[legends\]$/, '')
      .replace(/(^|[^a-z0-9_])w\/\s*/g, '$1with '),
  ),
)

export const foldOptionKey = (text: string): string => text.toLowerCase()

// ---- Model counts ----

type Counts = Readonly<Record<string, number>>

/** What a unit has chosen, legal or not. */
export interface Choices {
  counts: Counts
  weapons: Readonly<Record<string, Readonly<PickMap>>>
  inst?: Readonly<Record<string, readonly Readonly<PickMap>[]>>
}

/** A unit of a size with what it has chosen from its composition. */
export interface ComposedUnit {
  composition: Composition
  size: number
  comp: Choices
}

/** An option in its group of a model type. */
export interface OptionPlace {
  model: string
  group: WeaponGroup
  key: string
}

function matches(rule: SizeRule, size: number): boolean {
  switch (rule.op) {
    case 'atLeast':
      return size >= rule.models
    case 'lessThan':
      return size < rule.models
    case 'atMost':
      return size <= rule.models
    case 'greaterThan':
      return size > rule.models
    default:
      return false
  }
}

export function applySizeRules(max: number, rules: readonly SizeRule[] | undefined, size: number): number {
  let result = max
  for (const rule of rules ?? []) if (matches(rule, size)) result = rule.setMax ?? result
  return result
}

export function effectiveMin(model: CompModel, size: number): number {
  let result = model.min ?? 0
  for (const rule of model.sizeRules ?? []) if (matches(rule, size)) result = rule.setMin ?? result
  return Math.max(0, result)
}

export const fillModel = (composition: Composition): CompModel | undefined =>
  composition.models.find((model) => model.fill)

const fillName = remember((composition: Composition) => fillModel(composition)?.name)

/** Whether the type takes what the unit size leaves. */
export const isFill = (composition: Composition, model: CompModel): boolean =>
  Boolean(model.fill) && fillName(composition) === model.name

/** How many models of the type the unit can field beside the others that it has. */
export function effectiveMax(model: CompModel, { composition, size, comp }: ComposedUnit): number {
  if (isFill(composition, model)) return size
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

export function fillCount(composition: Composition, size: number, counts: Counts): number {
  let left = size
  for (const model of composition.models) {
    if (!model.beyondSize && !isFill(composition, model)) left -= counts[model.name] ?? 0
  }
  return Math.max(0, left)
}

/** The type that forms a weapons team with this one. */
export function teamOf(composition: Composition, model: CompModel): CompModel | undefined {
  const others = composition.models.filter((other) => !isFill(composition, other))
  return model.team !== undefined
    ? others.find((other) => other.name === model.team)
    : others.find((other) => other.team === model.name)
}

// ---- Groups ----

export const isPickOne = (group: WeaponGroup): boolean => (group.kind ?? 'one') === 'one'

export const groupCap = (group: WeaponGroup, models: number): number =>
  group.kind === 'multi' ? (group.max ?? 1) * models : models

/** The picks that clamping leaves one model in a group that is not "one". */
export const clampCap = (group: WeaponGroup): number => group.max ?? group.options.length

export const isFixedPick = (group: WeaponGroup): boolean => isPickOne(group) && group.options.length === 1

export const groupPicks = (group: WeaponGroup, picks: Readonly<PickMap>): number =>
  group.options.reduce((sum, option) => sum + (picks[optKey(option)] ?? 0), 0)

export function effOptMax(option: WeaponOption, size: number): number | undefined {
  return option.optMax === undefined ? undefined : applySizeRules(option.optMax, option.sizeRules, size)
}

export const isRangedOption = (option: WeaponOption): boolean =>
  option.weapons.some((weapon) => weapon.kind === 'ranged')

export const rangedHeld = (group: WeaponGroup, picks: Readonly<PickMap>): number =>
  group.options.reduce((sum, option) => sum + (isRangedOption(option) ? (picks[optKey(option)] ?? 0) : 0), 0)

/** How many more ranged weapons the group leaves to so many models. */
export const rangedLeft = (group: WeaponGroup, picks: Readonly<PickMap>, models: number): number =>
  group.rangedMax === undefined
    ? Number.POSITIVE_INFINITY
    : Math.max(0, group.rangedMax * models - rangedHeld(group, picks))

/** How many more of the option the group's limit on ranged weapons leaves to one model. */
export const rangedRoom = (group: WeaponGroup, picks: Readonly<PickMap>, option: WeaponOption): number =>
  isRangedOption(option) ? rangedLeft(group, picks, 1) : Number.POSITIVE_INFINITY

interface Floor {
  models: number
  /** The most picks that the group may hold. */
  capacity: number
  /** How many picks an option may have by the limits that reach beyond the group. */
  roomOf?: (option: WeaponOption) => number
}

/** Raises the group's picks, in place, to the least that so many models must hold. */
export function raiseToFloor(
  group: WeaponGroup,
  picks: PickMap,
  { models, capacity, roomOf = () => Number.POSITIVE_INFINITY }: Floor,
): void {
  const min = group.min ?? 0
  const floor = Math.min(group.kind === 'multi' ? min * models : min, capacity)
  if (floor <= 0) return
  const byKey = new Map(group.options.map((option) => [optKey(option), option]))
  const held = [...byKey.keys()].filter((key) => (picks[key] ?? 0) > 0)
  const defaults = (group.defaults ?? []).flatMap((wanted) => {
    const option = group.options.find(
      (candidate) => optKey(candidate) === wanted || candidate.name === wanted,
    )
    return option ? [optKey(option)] : []
  })
  const order = [...held, ...defaults, ...byKey.keys()]
  let total = groupPicks(group, picks)
  for (let pass = 0; pass <= floor && total < floor; pass++) {
    const before = total
    for (const key of order) {
      if (total >= floor) break
      const option = byKey.get(key)!
      const now = picks[key] ?? 0
      const cap = Math.min(
        option.optMax === undefined ? capacity : option.optMax * models,
        option.unitMax ?? Number.POSITIVE_INFINITY,
        roomOf(option),
      )
      if (now >= cap || (isRangedOption(option) && rangedLeft(group, picks, models) <= 0)) continue
      picks[key] = now + 1
      total++
    }
    if (total === before) break
  }
}

// ---- Caps that several model types and options share ----

type CapEntry = NonNullable<SharedCap['options']>[number]

/** A shared cap with the option keys that count against it looked up. */
export interface ResolvedCap {
  key: string
  max: number
  sizeRules?: SizeRule[]
  models: readonly string[]
  /** One entry a model type, each key once. */
  picks: readonly { model: string; keys: readonly string[] }[]
}

function capContributorKeys(composition: Composition, entry: CapEntry): string[] {
  const model = composition.models.find((candidate) => candidate.name === entry.model)
  const keys = (model?.weaponGroups ?? [])
    .filter((group) => entry.group === undefined || group.name === entry.group)
    .flatMap((group) => group.options.filter((option) => option.name === entry.option).map(optKey))
  return keys.length ? keys : [entry.option]
}

export const sharedCapsOf = remember((composition: Composition): readonly ResolvedCap[] =>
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

export const capMax = (cap: ResolvedCap, size: number): number => applySizeRules(cap.max, cap.sizeRules, size)

export const capCovers = (cap: ResolvedCap, modelName: string, key: string): boolean =>
  cap.picks.some((entry) => entry.model === modelName && entry.keys.includes(key))

/** What one map of picks of a model type adds to a cap. */
export function capPicks(cap: ResolvedCap, modelName: string, picks: Readonly<PickMap>): number {
  let sum = 0
  for (const entry of cap.picks) {
    if (entry.model === modelName) for (const key of entry.keys) sum += picks[key] ?? 0
  }
  return sum
}

/** What counts against a cap, apart from the count of the given model type, or from the picks of its given option. */
export function capUsage(
  cap: ResolvedCap,
  { counts, weapons, inst }: Choices,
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

/** How many picks of an option the shared caps leave to the models of a type. */
export function optSharedRoom({ composition, size, comp }: ComposedUnit, model: string, key: string): number {
  let room = Number.POSITIVE_INFINITY
  for (const cap of sharedCapsOf(composition)) {
    if (!capCovers(cap, model, key)) continue
    room = Math.min(room, capMax(cap, size) - capUsage(cap, comp, { model, key }))
  }
  return Math.max(0, room)
}

/** The choices as if the group's other options were already swapped for this one. */
function swappedFor(comp: Choices, { model, group, key }: OptionPlace): Choices {
  if (!isPickOne(group)) return comp
  const others = new Set(group.options.map(optKey))
  others.delete(key)
  const kept = Object.entries(comp.weapons[model] ?? {}).filter(([picked]) => !others.has(picked))
  return { ...comp, weapons: { ...comp.weapons, [model]: Object.fromEntries(kept) } }
}

/** As `optSharedRoom`, for an option that takes the place of others in its group. */
export const optionSwapRoom = (unit: ComposedUnit, place: OptionPlace): number =>
  unit.composition.sharedCaps?.length
    ? optSharedRoom({ ...unit, comp: swappedFor(unit.comp, place) }, place.model, place.key)
    : Number.POSITIVE_INFINITY

// ---- Picks ----

export function foldInstances(list: readonly Readonly<PickMap>[] | undefined): PickMap | undefined {
  if (!list?.length) return undefined
  const sum: PickMap = {}
  for (const picks of list) for (const key of Object.keys(picks)) sum[key] = (sum[key] ?? 0) + picks[key]!
  return sum
}

export const modelAlloc = (model: CompModel, comp: UnitComp): Readonly<PickMap> =>
  (model.perModel ? foldInstances(comp.inst?.[model.name]) : comp.weapons[model.name]) ?? {}

/** The positive picks of a model type's options, in the order of its card, so that equal choices read equal. */
export function cleanPicks(model: CompModel, picks: Readonly<PickMap>): PickMap {
  const clean: PickMap = {}
  for (const group of model.weaponGroups) {
    for (const option of group.options) {
      const key = optKey(option)
      const n = picks[key] ?? 0
      if (n > 0) clean[key] = n
    }
  }
  return clean
}
