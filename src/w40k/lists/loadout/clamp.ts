import type { CompModel, Composition, WeaponGroup, WeaponOption } from '@/w40k/data/records'
import type { PickMap, UnitComp } from '../records'
import { clampInstance, distributeToInstances, type SharedCaps, UNLIMITED } from './clampInstance'
import {
  type ComposedUnit,
  effectiveMin,
  fillCount,
  fillModel,
  fillsRestOfUnit,
  foldInstances,
} from './composition'
import { clampGroup, effOptMax, isPickOne, maxPicksPerModel } from './groups'
import { migrateSavedPicks } from './migrate'
import { optKey } from './nameKeys'
import { dropUnmetRequirements, settleRequirements } from './requirements'
import { capPicks, effectiveMax, optSharedRoom, sharedCapsOf } from './sharedCaps'

/** The unit while it is being clamped: some model types have been handled, the others are still as saved. */
interface UnitState extends ComposedUnit {
  comp: {
    counts: Record<string, number>
    weapons: Record<string, Readonly<PickMap>>
    inst: Record<string, readonly Readonly<PickMap>[]>
  }
}

/** Makes the saved picks of all models of a type legal. */
function clampWeapons(model: CompModel, saved: Readonly<PickMap>, { composition, size, comp }: UnitState) {
  const models = comp.counts[model.name] ?? 0
  const picks = dropUnmetRequirements(model, saved, models)
  const result: PickMap = {}
  const unit = { composition, size, comp: { ...comp, weapons: { ...comp.weapons, [model.name]: result } } }
  const roomOf = (option: WeaponOption): number =>
    Math.min(option.unitMax ?? UNLIMITED, optSharedRoom(unit, model.name, optKey(option)))

  for (const group of model.weaponGroups) {
    if (isPickOne(group)) {
      const capOf = (option: WeaponOption) => Math.min(effOptMax(option, size) ?? models, roomOf(option))
      armEach(group, picks, result, models, capOf)
    } else {
      clampGroup(group, picks, result, { models, capacity: maxPicksPerModel(group) * models, roomOf })
    }
  }
  return result
}

/** Gives each model one option of the group: the saved ones, else the first, else whatever has room. */
function armEach(
  { options: [first, ...others] }: WeaponGroup,
  saved: Readonly<PickMap>,
  picks: PickMap,
  models: number,
  capOf: (option: WeaponOption) => number,
): void {
  let left = models
  const give = (option: WeaponOption, wanted: number) => {
    const now = picks[optKey(option)] ?? 0
    const n = Math.min(wanted, capOf(option) - now, left)
    if (n <= 0) return
    picks[optKey(option)] = now + n
    left -= n
  }
  for (const option of others) give(option, saved[optKey(option)] ?? 0)
  for (const option of first ? [first, ...others] : []) give(option, left)
}

const clampedComps = new WeakMap<UnitComp, { composition: Composition; size: number; comp: UnitComp }[]>()

/**
 * Makes a saved loadout legal for the composition at a unit size. Results are cached and shared, so neither the
 * argument nor the result may be changed.
 */
export function clampComp(composition: Composition, size: number, comp: UnitComp): UnitComp {
  const known = clampedComps.get(comp)
  const hit = known?.find((entry) => entry.composition === composition && entry.size === size)
  if (hit) return hit.comp
  const entry = { composition, size, comp: clampOnce(composition, size, comp) }
  // Keep a few results for each loadout, because the editor also asks for a second size to compare.
  clampedComps.set(comp, [entry, ...(known ?? []).slice(0, 3)])
  // The result is legal, so clamping it again returns it unchanged.
  clampedComps.set(entry.comp, [entry])
  return entry.comp
}

function clampOnce(composition: Composition, size: number, comp: UnitComp): UnitComp {
  const saved = migrateSavedPicks(composition, comp)
  return (composition.singleModel ? clampSingleModel : clampTypes)(composition, size, saved)
}

function clampSingleModel(composition: Composition, size: number, saved: UnitComp): UnitComp {
  const [model] = composition.models
  if (!model) return { counts: {}, weapons: {} }
  const caps: SharedCaps = { composition, size, tally: new Map() }
  const picks = settleRequirements(model, saved.weapons[model.name] ?? {}, (now) =>
    clampInstance(model, now, caps),
  )
  return { counts: { [model.name]: 1 }, weapons: { [model.name]: picks } }
}

/** Clamps one model type after the other, because each uses up caps that it shares with later ones. */
function clampTypes(composition: Composition, size: number, saved: UnitComp): UnitComp {
  const tally = new Map<string, number>()
  const caps: SharedCaps = { composition, size, tally }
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
    // Types without models in the unit don't use up shared caps.
    if (!counts[model.name]) now.weapons[model.name] = {}
    else if (model.perModel && models) now.inst[model.name] = models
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
  const others = composition.models.filter((model) => !fillsRestOfUnit(composition, model))
  // Start with the saved numbers. The loop then adds missing compulsory models, because they use up shared caps too.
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
    // Later model types are limited by this type's new count.
    wanted[model.name] = n
    if (!model.beyondSize) total += n
  }
  // Each type was limited as if later types kept all their saved models. If they lost some, add back what now fits.
  const fill = fillModel(composition)
  let free = size - total - (fill ? effectiveMin(fill, size) : 0)
  for (const model of others) {
    const n = counts[model.name]!
    const missing = Math.min((saved.counts[model.name] ?? 0) - n, free)
    if (missing <= 0) continue
    const restored = Math.max(n, Math.min(n + missing, effectiveMax(model, unit)))
    counts[model.name] = restored
    wanted[model.name] = restored
    free -= restored - n
  }
  for (const model of others) {
    const mate = model.team === undefined ? undefined : others.find((other) => other.name === model.team)
    if (!mate) continue
    const both = Math.min(counts[model.name]!, counts[mate.name]!)
    counts[model.name] = both
    counts[mate.name] = both
  }
  if (fill) counts[fill.name] = fillCount(composition, size, counts)
  return counts
}
