import { memoize } from '@/basics/memoize'
import { norm } from '@/basics/names'
import type {
  CompModel,
  Composition,
  ModelMigration,
  OptionMigration,
  WeaponOption,
} from '@/w40k/data/records'
import type { PickMap, UnitComp } from '../records'
import { fillModel, foldInstances } from './composition'
import { foldModelName, optKey, weaponKey } from './nameKeys'

/** Picks that an option migration could not place, by model type (and "#" with the model's index) and option name. */
export type UnplacedPicks = Record<string, PickMap>

const optionsOf = memoize((model: CompModel) => {
  const keys = model.weaponGroups.flatMap((group) => group.options.map(optKey))
  return { keys: new Set(keys), folded: keys.map((key) => ({ key, fold: norm(key) })) }
})

const add = (map: Record<string, number>, key: string, n: number): void => {
  map[key] = (map[key] ?? 0) + n
}

/** Updates the names of model types and options in a saved loadout to those of the current datasheet. */
export function migrateSavedPicks(
  composition: Composition,
  comp: UnitComp,
  unplaced?: UnplacedPicks,
): UnitComp {
  const renamed = migrateModelKeys(composition, withLeader(composition, comp))
  const moved = composition.optionMigrations?.length ? movedBetweenModels(composition, renamed) : renamed
  const byName = new Map(composition.models.map((model) => [model.name, model]))

  const current = (name: string, picks: PickMap, index?: number): PickMap => {
    const model = byName.get(name)
    if (!model) return picks
    const place = index === undefined ? name : `${name}#${index}`
    const migrated = migrateOptionMap(composition, model, picks)
    if (unplaced && Object.keys(migrated.unplaced).length) unplaced[place] = migrated.unplaced
    return migrateOptionCase(model, migrated.picks)
  }

  const weapons = mapValues(moved.weapons, (picks, name) => current(name, picks))
  const inst =
    moved.inst &&
    mapValues(moved.inst, (list, name) => {
      const models = list.map((picks, index) => current(name, picks, index))
      return models.every((picks, index) => picks === list[index]) ? list : models
    })
  if (weapons === moved.weapons && inst === moved.inst) return moved
  return { ...moved, weapons, ...(inst && { inst }) }
}

/** Maps the values; returns the same record if none changes. */
function mapValues<T>(map: Record<string, T>, change: (value: T, name: string) => T): Record<string, T> {
  const entries = Object.entries(map)
  const changed = entries.map(([name, value]) => [name, change(value, name)] as const)
  return changed.every(([, value], index) => value === entries[index]![1]) ? map : Object.fromEntries(changed)
}

/** Working copy of a saved loadout, in which old model types are replaced by those of the current datasheet. */
interface Draft {
  counts: Record<string, number>
  weapons: Record<string, PickMap>
  inst: Record<string, PickMap[]>
  /** The current names of the datasheet's model types. */
  current: ReadonlySet<string>
}

/**
 * Old loadouts counted the leader among the plain models. If the unit has none of those, a model with a special weapon
 * becomes the leader.
 */
function withLeader(composition: Composition, comp: UnitComp): UnitComp {
  const { counts } = comp
  if (counts[fillModel(composition)?.name ?? ''] !== 0) return comp
  const promotion = composition.modelMigrations?.find(
    ({ from, to, asOption }) =>
      asOption &&
      counts[from] &&
      counts[to] === undefined &&
      composition.models.some(({ name }) => name === from),
  )
  if (!promotion) return comp
  const { from, to, asOption } = promotion
  return {
    ...comp,
    counts: { ...counts, [from]: counts[from]! - 1, [to]: 1 },
    weapons: { ...comp.weapons, [to]: Object.fromEntries([asOption!].flat().map((key) => [key, 1])) },
  }
}

function migrateModelKeys(composition: Composition, comp: UnitComp): UnitComp {
  const current = new Set(composition.models.map((model) => model.name))
  const maps = [comp.counts, comp.weapons, comp.inst ?? {}]
  if (maps.every((map) => Object.keys(map).every((name) => current.has(name)))) return comp

  const draft: Draft = {
    counts: { ...comp.counts },
    weapons: { ...comp.weapons },
    inst: { ...comp.inst },
    current,
  }
  const migrations = (composition.modelMigrations ?? []).filter((migration) => current.has(migration.to))
  for (const migration of migrations) splitOff(draft, migration)
  for (const migration of migrations) if (migration.asOption) absorb(draft, migration)
  for (const migration of migrations) if (migration.mergePicks) absorb(draft, migration)

  const folds = new Map(composition.models.map((model) => [foldModelName(model.name), model.name]))
  for (const { from, to, splitOption, asOption, mergePicks } of migrations) {
    if (!splitOption && !asOption && !mergePicks) folds.set(foldModelName(from), to)
  }
  const rename = <T>(map: Record<string, T>): Record<string, T> => {
    const names = new Map<string, T>()
    for (const [name, value] of Object.entries(map)) {
      const to = current.has(name) ? name : folds.get(foldModelName(name))
      names.set(to !== undefined && (to === name || !names.has(to)) ? to : name, value)
    }
    return Object.fromEntries(names)
  }
  return {
    ...comp,
    counts: rename(draft.counts),
    weapons: rename(draft.weapons),
    ...(comp.inst && { inst: rename(draft.inst) }),
  }
}

/** The name that the loadout still uses for the old model type. */
const oldNameIn = (names: object, { current }: Draft, { from }: ModelMigration): string | undefined =>
  Object.keys(names).find((name) => !current.has(name) && foldModelName(name) === foldModelName(from))

function give({ weapons }: Draft, to: string, picks: PickMap): void {
  const sum = { ...weapons[to] }
  for (const [key, n] of Object.entries(picks)) if (n > 0) add(sum, key, n)
  weapons[to] = sum
}

/** Moves models with a certain option to the separate model type that the datasheet now has for them. */
function splitOff(draft: Draft, migration: ModelMigration): void {
  const { counts, weapons } = draft
  const { splitOption, to } = migration
  const from = splitOption && oldNameIn(weapons, draft, migration)
  if (!from) return
  const left = { ...weapons[from] }
  let moved = 0
  for (const [oldKey, newKey] of Object.entries(splitOption)) {
    const n = left[oldKey] ?? 0
    if (n <= 0) continue
    delete left[oldKey]
    moved += n
    if (newKey) give(draft, to, { [newKey]: n })
  }
  if (!moved) return
  weapons[from] = left
  counts[from] = Math.max(0, (counts[from] ?? 0) - moved)
  add(counts, to, moved)
}

/** Moves the models of a removed type into the type that replaced it, possibly as one of its options. */
function absorb(draft: Draft, migration: ModelMigration): void {
  const { counts, weapons, inst } = draft
  const { asOption, to } = migration
  const from = oldNameIn(counts, draft, migration)
  if (from === undefined) return
  const models = counts[from] ?? 0
  const picks = weapons[from] ?? foldInstances(inst[from]) ?? {}
  delete counts[from]
  delete weapons[from]
  delete inst[from]
  if (models <= 0) return
  add(counts, to, models)
  for (const option of [asOption ?? []].flat()) give(draft, to, { [option]: models })
  give(draft, to, picks)
}

const targetsOf = (migration: OptionMigration): string[] =>
  typeof migration.to === 'string' ? [migration.to] : migration.to

/** How many of each old option the picks have. If a migration needs two of an option, two picks count as one. */
const heldOf = ({ from }: OptionMigration, picks: PickMap): number[] =>
  from.map((key) => Math.floor((picks[key] ?? 0) / from.filter((other) => other === key).length))

/**
 * Whether the picks have all old options that a migration replaces. A migration that replaces a single option applies
 * only if the datasheet no longer has that option.
 */
const holdsAll = (migration: OptionMigration, picks: PickMap, keys: ReadonlySet<string>): boolean =>
  heldOf(migration, picks).every((n) => n > 0) && (migration.from.length > 1 || !keys.has(migration.from[0]!))

const multiplierOf = (migration: OptionMigration, picks: PickMap): number =>
  Math.max(1, ...heldOf(migration, picks))

const without = (picks: PickMap, keys: readonly string[]): PickMap =>
  Object.fromEntries(Object.entries(picks).filter(([key]) => !keys.includes(key)))

/** Moves picks to the model type that now has their option, preferably one with models in the unit. */
function movedBetweenModels(composition: Composition, comp: UnitComp): UnitComp {
  let weapons = comp.weapons
  const isAbsent = ({ model = '' }: OptionMigration) => comp.counts[model] === 0
  const migrations = composition.optionMigrations ?? []
  for (const migration of [...migrations].sort((a, b) => Number(isAbsent(a)) - Number(isAbsent(b)))) {
    if (!migration.fromModel || !migration.model || migration.fromModel === migration.model) continue
    const from = composition.models.find((model) => model.name === migration.fromModel)
    const to = composition.models.find((model) => model.name === migration.model)
    const picks = weapons[migration.fromModel]
    if (!from || !to || !picks || !holdsAll(migration, picks, optionsOf(from).keys)) continue
    const targets = targetsOf(migration)
    if (!targets.length || !targets.every((target) => optionsOf(to).keys.has(target))) continue
    const n = multiplierOf(migration, picks)
    const gained = { ...weapons[to.name] }
    for (const target of targets) gained[target] = Math.max(gained[target] ?? 0, n)
    weapons = { ...weapons, [from.name]: without(picks, migration.from), [to.name]: gained }
  }
  return weapons === comp.weapons ? comp : { ...comp, weapons }
}

/** Moves the picks of one map from old option keys to new ones. Picks that find no room are returned by option name. */
function migrateOptionMap(composition: Composition, model: CompModel, picks: PickMap) {
  const unplaced: PickMap = {}
  if (!composition.optionMigrations?.length || !Object.keys(picks).length) return { picks, unplaced }
  const { keys } = optionsOf(model)
  const options = model.weaponGroups.flatMap((group) => group.options.map((option) => ({ group, option })))
  const keyed = (name: string) => options.filter(({ option }) => hasOwnKey(option) && option.name === name)

  let result = picks
  const longestFirst = [...composition.optionMigrations].sort((a, b) => b.from.length - a.from.length)
  for (const migration of longestFirst) {
    if (migration.fromModel || (migration.model !== undefined && migration.model !== model.name)) continue
    const targets = targetsOf(migration)
    if (!targets.every((target) => keys.has(target) || keyed(target).length)) continue
    if (!holdsAll(migration, result, keys)) continue
    const n = multiplierOf(migration, result)
    result = without(result, migration.from)
    for (const target of new Set(targets)) {
      let wanted = n * targets.filter((other) => other === target).length
      if (keys.has(target)) {
        result[target] = Math.max(result[target] ?? 0, wanted)
        continue
      }
      for (const { group, option } of keyed(target)) {
        if (!wanted) break
        if (group.options.some((other) => (result[optKey(other)] ?? 0) > 0)) continue
        result[optKey(option)] = 1
        wanted--
      }
      if (wanted) add(unplaced, target, wanted)
    }
  }
  return { picks: result, unplaced }
}

const hasOwnKey = (option: WeaponOption): boolean => option.key !== undefined && option.key !== option.name

/** Moves picks whose key differs from a current one only in letter case. */
function migrateOptionCase(model: CompModel, picks: PickMap): PickMap {
  const { keys, folded } = optionsOf(model)
  const result = { ...picks }
  let changed = false
  for (const saved of Object.keys(picks)) {
    if (keys.has(saved)) continue
    const fold = norm(saved)
    const match = folded.find((option) => option.fold === fold)
    if (!match || (result[match.key] ?? 0) > 0) continue
    result[match.key] = picks[saved]!
    delete result[saved]
    changed = true
  }
  return changed ? result : picks
}

/** Whether every model of the type carries the item anyway, so that it is no longer a choice. */
const isCarried = ({ fixedWeapons, fixedAbilities = [] }: CompModel, key: string): boolean =>
  [...fixedWeapons, ...fixedAbilities].some(({ name }) => weaponKey(name) === weaponKey(key))

/** The saved picks that a unit of this datasheet can't have any more. */
export function unresolvedPicks(composition: Composition, comp: UnitComp): { model: string; key: string }[] {
  const saved = migrateSavedPicks(composition, comp)
  const byName = new Map(composition.models.map((model) => [model.name, model]))
  const found = new Map<string, { model: string; key: string }>()
  const look = (name: string, picks: PickMap): void => {
    const model = byName.get(name)
    for (const key of Object.keys(picks)) {
      if (picks[key]! > 0 && !(model && (optionsOf(model).keys.has(key) || isCarried(model, key)))) {
        found.set(JSON.stringify([name, key]), { model: name, key })
      }
    }
  }
  for (const [name, picks] of Object.entries(saved.weapons)) look(name, picks)
  for (const [name, list] of Object.entries(saved.inst ?? {})) for (const picks of list) look(name, picks)
  return [...found.values()]
}
