import { remember } from '@/basics/remember'
import type { CompModel, Composition, WeaponGroup, WeaponOption } from '@/w40k/data/records'
import type { PickMap, UnitComp } from '../records'
import {
  type ComposedUnit,
  capMax,
  capPicks,
  clampCap,
  cleanPicks,
  effectiveMax,
  effectiveMin,
  effOptMax,
  fillCount,
  fillModel,
  foldInstances,
  isFill,
  isPickOne,
  isRangedOption,
  modelAlloc,
  optKey,
  optSharedRoom,
  raiseToFloor,
  rangedHeld,
  rangedRoom,
  reqKey,
  sharedCapsOf,
} from './composition'
import { migrateSavedPicks, type UnplacedPicks } from './migrate'

const UNLIMITED = Number.POSITIVE_INFINITY

// ---- Requirements ----

const hasRequirements = (option: WeaponOption): boolean =>
  Boolean(option.requires?.length || option.excludes?.length)

export function optionRequirementMet(
  model: CompModel,
  picks: Readonly<PickMap>,
  option: WeaponOption,
): boolean {
  if (!hasRequirements(option)) return true
  const carried = new Set(model.fixedWeapons.map((weapon) => reqKey(weapon.name)))
  for (const group of model.weaponGroups) {
    for (const other of group.options) {
      if (other === option || (picks[optKey(other)] ?? 0) <= 0) continue
      carried.add(reqKey(other.name))
      for (const name of other.weaponNames ?? []) carried.add(reqKey(name))
      for (const weapon of other.weapons) carried.add(reqKey(weapon.name))
    }
  }
  if (option.excludes?.some((name) => carried.has(reqKey(name)))) return false
  return (option.requires ?? []).every((name) => carried.has(reqKey(name)))
}

const hasDemands = remember((model: CompModel) =>
  model.weaponGroups.some((group) => group.options.some(hasRequirements)),
)

/** The same map when nothing had to go. */
export function dropUnmetRequirements<T extends Readonly<PickMap>>(model: CompModel, picks: T): T | PickMap {
  if (!hasDemands(model)) return picks

  const left: PickMap = { ...picks }
  let dropped = false
  const drop = (option: WeaponOption): void => {
    delete left[optKey(option)]
    dropped = true
  }
  const options = model.weaponGroups.flatMap((group) => group.options)
  const held = (option: WeaponOption): boolean => (left[optKey(option)] ?? 0) > 0
  for (const option of options) {
    if (option.requires?.length && held(option) && !optionRequirementMet(model, left, option)) drop(option)
  }
  const taken = new Set<string>()
  for (const option of options) {
    if (!held(option)) continue
    if (option.excludes?.some((name) => taken.has(reqKey(name)))) {
      drop(option)
      continue
    }
    taken.add(reqKey(option.name))
    for (const name of option.weaponNames ?? []) taken.add(reqKey(name))
  }
  return dropped ? left : picks
}

/** Clamps once more when the clamped picks had to give something up, so that groups fill again. */
function settleRequirements(
  model: CompModel,
  saved: Readonly<PickMap>,
  clamp: (picks: Readonly<PickMap>) => PickMap,
): PickMap {
  const first = clamp(saved)
  const met = dropUnmetRequirements(model, first)
  return cleanPicks(model, met === first ? first : clamp(met))
}

// ---- The choices of a whole model type ----

/** The unit while it is clamped: the picks of its model types are handled, or still as saved. */
interface UnitState extends ComposedUnit {
  comp: {
    counts: Record<string, number>
    weapons: Record<string, Readonly<PickMap>>
    inst: Record<string, readonly Readonly<PickMap>[]>
  }
}

function clampWeapons(model: CompModel, saved: Readonly<PickMap>, { composition, size, comp }: UnitState) {
  const models = comp.counts[model.name] ?? 0
  const picks = dropUnmetRequirements(model, saved)
  const result: PickMap = {}
  const unit = { composition, size, comp: { ...comp, weapons: { ...comp.weapons, [model.name]: result } } }
  const sharedRoom = (option: WeaponOption): number => optSharedRoom(unit, model.name, optKey(option))

  for (const group of model.weaponGroups) {
    if (isPickOne(group)) {
      const capOf = (option: WeaponOption): number =>
        Math.max(
          0,
          Math.min(effOptMax(option, size) ?? models, option.unitMax ?? UNLIMITED, sharedRoom(option)),
        )
      const [first, ...others] = group.options
      if (!first) continue
      let left = models
      for (const option of others) {
        const kept = Math.min(picks[optKey(option)] ?? 0, capOf(option), left)
        if (kept <= 0) continue
        result[optKey(option)] = kept
        left -= kept
      }
      if (left > 0) {
        const kept = Math.min(left, capOf(first))
        result[optKey(first)] = kept
        left -= kept
      }
      for (const option of others) {
        if (left <= 0) break
        const now = result[optKey(option)] ?? 0
        const more = Math.min(left, capOf(option) - now)
        if (more <= 0) continue
        result[optKey(option)] = now + more
        left -= more
      }
      continue
    }
    const capacity = clampCap(group) * models
    let left = capacity
    let rangedLeft = (group.rangedMax ?? UNLIMITED) * models
    for (const option of group.options) {
      const ranged = isRangedOption(option)
      const kept = Math.min(
        picks[optKey(option)] ?? 0,
        option.optMax === undefined ? capacity : option.optMax * models,
        option.unitMax ?? UNLIMITED,
        sharedRoom(option),
        ranged ? rangedLeft : UNLIMITED,
        left,
      )
      if (kept <= 0) continue
      result[optKey(option)] = kept
      left -= kept
      if (ranged) rangedLeft -= kept
    }
    if (left === capacity) raiseToFloor(group, result, { models, capacity, roomOf: sharedRoom })
  }
  return result
}

// ---- The choices of one model ----

interface SharedCaps {
  composition: Composition
  size: number
  /** What counts against each cap so far. */
  tally: Map<string, number>
}

function clampInstance(
  model: CompModel,
  saved: Readonly<PickMap>,
  { composition, size, tally }: SharedCaps,
): PickMap {
  const picks = dropUnmetRequirements(model, saved)
  const caps = sharedCapsOf(composition)
  const sharedRoom = (option: WeaponOption): number => {
    let room = UNLIMITED
    for (const cap of caps) {
      const covers = cap.picks.some(
        (entry) => entry.model === model.name && entry.keys.includes(optKey(option)),
      )
      if (covers) room = Math.min(room, capMax(cap, size) - (tally.get(cap.key) ?? 0))
    }
    return Math.max(0, room)
  }
  const crossed = new Map<string, number>()
  const crossRoom = (option: WeaponOption): number => {
    const max = model.crossMax?.[option.name]
    return max === undefined ? UNLIMITED : Math.max(0, max - (crossed.get(option.name) ?? 0))
  }
  const cross = (option: WeaponOption, n: number): void => {
    if (model.crossMax?.[option.name] !== undefined) {
      crossed.set(option.name, (crossed.get(option.name) ?? 0) + n)
    }
  }
  const held = (option: WeaponOption): boolean => (picks[optKey(option)] ?? 0) > 0

  const chosen = new Map<WeaponGroup, WeaponOption>()
  const cleared = new Set<string>()
  for (const group of model.weaponGroups) {
    if (isPickOne(group)) {
      const first = group.options[0]
      if (!first) continue
      let option = group.options.find(held) ?? first
      if (option !== first && (sharedRoom(option) <= 0 || crossRoom(option) <= 0)) option = first
      cross(option, 1)
      chosen.set(group, option)
      for (const name of option.clearsGroups ?? []) cleared.add(name)
    } else {
      for (const option of group.options) {
        if (!held(option) || sharedRoom(option) <= 0) continue
        for (const name of option.clearsGroups ?? []) cleared.add(name)
      }
    }
  }

  const result: PickMap = {}
  for (const group of model.weaponGroups) {
    if (cleared.has(group.name)) continue
    const one = chosen.get(group)
    if (one) result[optKey(one)] = 1
    if (isPickOne(group)) continue
    const capacity = clampCap(group)
    let left = capacity
    let rangedLeft = group.rangedMax ?? UNLIMITED
    for (const option of group.options) {
      const ranged = isRangedOption(option)
      const kept = Math.min(
        picks[optKey(option)] ?? 0,
        option.optMax ?? capacity,
        left,
        sharedRoom(option),
        crossRoom(option),
        ranged ? rangedLeft : UNLIMITED,
      )
      if (kept <= 0) continue
      result[optKey(option)] = kept
      cross(option, kept)
      left -= kept
      if (ranged) rangedLeft -= kept
    }
    if (left < capacity) continue
    const roomOf = (option: WeaponOption) => Math.min(sharedRoom(option), crossRoom(option))
    raiseToFloor(group, result, { models: 1, capacity, roomOf })
    for (const option of group.options) cross(option, result[optKey(option)] ?? 0)
  }
  return result
}

/** Spreads the picks of a model type over its single models. */
export function distributeToInstances(model: CompModel, picks: Readonly<PickMap>, models: number): PickMap[] {
  const result: PickMap[] = Array.from({ length: Math.max(0, models) }, () => ({}))
  for (const group of model.weaponGroups) {
    const capacity = group.kind === 'multi' ? clampCap(group) : 1
    const left = new Map<WeaponOption, number>()
    for (const option of group.options) {
      const n = picks[optKey(option)] ?? 0
      if (n > 0) left.set(option, n)
    }
    for (let round = 0; round < capacity && left.size; round++) {
      for (const held of result) {
        for (const [option, n] of left) {
          const key = optKey(option)
          const now = held[key] ?? 0
          if (now >= (option.optMax ?? capacity) || rangedRoom(group, held, option) <= 0) continue
          held[key] = now + 1
          if (n > 1) left.set(option, n - 1)
          else left.delete(option)
          break
        }
      }
    }
  }
  return result
}

// ---- A whole loadout ----

const clampedComps = new WeakMap<UnitComp, { composition: Composition; size: number; comp: UnitComp }[]>()

/**
 * The saved loadout made legal for the composition at a unit size. All who ask for one record share one answer, so
 * neither may be written to.
 */
export function clampComp(composition: Composition, size: number, comp: UnitComp): UnitComp {
  const known = clampedComps.get(comp)
  const hit = known?.find((entry) => entry.composition === composition && entry.size === size)
  if (hit) return hit.comp
  const entry = { composition, size, comp: clampOnce(composition, size, comp) }
  // A record is asked for at its own size, and at a second one while the editor compares.
  clampedComps.set(comp, [entry, ...(known ?? []).slice(0, 3)])
  return entry.comp
}

function clampOnce(composition: Composition, size: number, comp: UnitComp): UnitComp {
  const saved = migrateSavedPicks(composition, comp)
  const tally = new Map<string, number>()
  const caps: SharedCaps = { composition, size, tally }
  if (composition.singleModel) {
    const model = composition.models[0]
    if (!model) return { counts: {}, weapons: {} }
    const picks = settleRequirements(model, saved.weapons[model.name] ?? {}, (now) =>
      clampInstance(model, now, caps),
    )
    return { counts: { [model.name]: 1 }, weapons: { [model.name]: picks } }
  }

  const counts = clampCounts(composition, size, saved)
  for (const cap of sharedCapsOf(composition)) {
    tally.set(
      cap.key,
      cap.models.reduce((sum, name) => sum + (counts[name] ?? 0), 0),
    )
  }
  const state: UnitState = { composition, size, comp: { counts, weapons: { ...saved.weapons }, inst: {} } }
  const { comp: now } = state
  for (const model of composition.models) {
    const models = saved.inst?.[model.name]
    if (model.perModel && models) now.inst[model.name] = models
    else now.weapons[model.name] ??= foldInstances(models) ?? {}
  }

  const weapons: Record<string, PickMap> = {}
  const inst: Record<string, PickMap[]> = {}
  for (const model of composition.models) {
    const n = counts[model.name] ?? 0
    const savedPicks = now.weapons[model.name] ?? {}
    if (!model.weaponGroups.length || n <= 0) {
      now.weapons[model.name] = {}
      delete now.inst[model.name]
      continue
    }
    const count = (picks: Readonly<PickMap>): void => {
      for (const cap of sharedCapsOf(composition)) {
        tally.set(cap.key, tally.get(cap.key)! + capPicks(cap, model.name, picks))
      }
    }
    if (model.perModel) {
      const savedModels = now.inst[model.name]
      const before = savedModels?.length ? savedModels : distributeToInstances(model, savedPicks, n)
      const list: PickMap[] = []
      for (let index = 0; index < n; index++) {
        const picks = settleRequirements(model, before[index] ?? {}, (now) => clampInstance(model, now, caps))
        list.push(picks)
        count(picks)
      }
      inst[model.name] = list
      now.inst[model.name] = list
    } else {
      const picks = settleRequirements(model, savedPicks, (held) => clampWeapons(model, held, state))
      now.weapons[model.name] = picks
      if (Object.keys(picks).length) weapons[model.name] = picks
      count(picks)
    }
  }
  return Object.keys(inst).length ? { counts, weapons, inst } : { counts, weapons }
}

function clampCounts(composition: Composition, size: number, saved: UnitComp): Record<string, number> {
  const others = composition.models.filter((model) => !isFill(composition, model))
  // Compulsory models that the saved loadout lacks will be there, so they count against the caps already.
  const wanted: Record<string, number> = { ...saved.counts }
  for (const model of others) {
    const min = effectiveMin(model, size)
    wanted[model.name] = Math.max(min, saved.counts[model.name] ?? min)
  }
  let reserve = 0
  for (const model of others) if (!model.beyondSize) reserve += effectiveMin(model, size)

  const unit = { composition, size, comp: { ...saved, counts: wanted } }
  const counts: Record<string, number> = {}
  let total = 0
  for (const model of others) {
    const min = effectiveMin(model, size)
    if (!model.beyondSize) reserve -= min
    const room = model.beyondSize ? UNLIMITED : size - total - reserve
    const max = effectiveMax(model, unit)
    const n = Math.max(min, Math.min(wanted[model.name]!, max, room))
    counts[model.name] = n
    if (!model.beyondSize) total += n
  }
  for (const model of others) {
    const mate = model.team === undefined ? undefined : others.find((other) => other.name === model.team)
    if (!mate) continue
    const both = Math.min(counts[model.name]!, counts[mate.name]!)
    counts[model.name] = both
    counts[mate.name] = both
  }
  const fill = fillModel(composition)
  if (fill) counts[fill.name] = fillCount(composition, size, counts)
  return counts
}

// ---- What clamping took away ----

export interface DroppedPicks {
  name: string
  n: number
}

export interface PickOverflow {
  model: string
  /** The model's place in its type's list, or -1 for the choices of the type as a whole. */
  index: number
  dropped: DroppedPicks[]
}

export interface RangedCapOverflow extends PickOverflow {
  held: number
  max: number
}

interface PicksPair {
  model: CompModel
  index: number
  saved: Readonly<PickMap>
  clamped: Readonly<PickMap>
  models: number
}

/** The saved picks beside the picks that are left of them, model by model where they were saved so. */
function picksBeside(composition: Composition, saved: UnitComp, clamped: UnitComp): PicksPair[] {
  const pairs: PicksPair[] = []
  for (const model of composition.singleModel ? composition.models.slice(0, 1) : composition.models) {
    const models = composition.singleModel ? 1 : (clamped.counts[model.name] ?? 0)
    const list = model.perModel && !composition.singleModel ? saved.inst?.[model.name] : undefined
    const left = clamped.inst?.[model.name] ?? []
    list?.slice(0, models).forEach((picks, index) => {
      pairs.push({ model, index, saved: picks, clamped: left[index] ?? {}, models: 1 })
    })
    const picks = saved.weapons[model.name]
    if (!picks || list?.length) continue
    const kept = composition.singleModel ? clamped.weapons[model.name] : modelAlloc(model, clamped)
    pairs.push({ model, index: -1, saved: picks, clamped: kept ?? {}, models: Math.max(1, models) })
  }
  return pairs
}

export function rangedCapOverflow(
  composition: Composition,
  size: number,
  comp: UnitComp,
): RangedCapOverflow[] {
  const capped = (model: CompModel) => model.weaponGroups.some((group) => group.rangedMax !== undefined)
  if (!composition.models.some(capped)) return []
  const saved = migrateSavedPicks(composition, comp)
  return picksBeside(composition, saved, clampComp(composition, size, comp)).flatMap((pair) =>
    pair.model.weaponGroups.flatMap((group) => {
      const held = rangedHeld(group, pair.saved)
      if (group.rangedMax === undefined || held <= group.rangedMax * pair.models) return []
      const dropped = group.options.filter(isRangedOption).flatMap((option) => {
        const n = (pair.saved[optKey(option)] ?? 0) - (pair.clamped[optKey(option)] ?? 0)
        return n > 0 ? [{ name: option.name, n }] : []
      })
      return [{ model: pair.model.name, index: pair.index, held, max: group.rangedMax, dropped }]
    }),
  )
}

export function pickOverflow(composition: Composition, size: number, comp: UnitComp): PickOverflow[] {
  if (!composition.models.some((model) => model.crossMax)) return []
  const unplaced: UnplacedPicks = {}
  const saved = migrateSavedPicks(composition, comp, unplaced)
  const told = new Set(rangedCapOverflow(composition, size, comp).map((row) => `${row.model}#${row.index}`))
  return picksBeside(composition, saved, clampComp(composition, size, comp)).flatMap((pair) => {
    const { model, index } = pair
    if (!model.crossMax || told.has(`${model.name}#${index}`)) return []
    const before = picksByName(model, pair.saved)
    const after = picksByName(model, pair.clamped)
    const lost = unplaced[index < 0 ? model.name : `${model.name}#${index}`] ?? {}
    for (const [name, n] of Object.entries(lost)) before.set(name, (before.get(name) ?? 0) + n)
    const dropped = [...before].flatMap(([name, n]) => {
      const gone = n - (after.get(name) ?? 0)
      return gone > 0 ? [{ name, n: gone }] : []
    })
    return dropped.length ? [{ model: model.name, index, dropped }] : []
  })
}

/** A key of a name and "#2" is the same option in a second group. */
function picksByName(model: CompModel, picks: Readonly<PickMap>): Map<string, number> {
  const names = new Set(model.weaponGroups.flatMap((group) => group.options.map((option) => option.name)))
  const byName = new Map<string, number>()
  for (const [key, n] of Object.entries(picks)) {
    const name = key.replace(/#\d+$/, '')
    if (n > 0 && names.has(name)) byName.set(name, (byName.get(name) ?? 0) + n)
  }
  return byName
}
