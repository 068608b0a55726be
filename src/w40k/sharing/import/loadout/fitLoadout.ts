import type { CompModel, Composition, WeaponOption } from '@/w40k/data/records'
import { clampComp } from '@/w40k/lists/loadout/clamp'
import { applySizeRules, modelAlloc, teamOf } from '@/w40k/lists/loadout/composition'
import { defaultComp } from '@/w40k/lists/loadout/defaults'
import { countPicks, groupCap, isPickOne } from '@/w40k/lists/loadout/groups'
import { optKey } from '@/w40k/lists/loadout/nameKeys'
import type { PickMap, UnitComp } from '@/w40k/lists/records'
import type { ItemAmounts, LoadoutNames } from './carried'
import type { ListedAmounts, ListedGear } from './listedGear'

/** Costs of missing a listed item, of carrying one too many, and of carrying one that isn't listed. */
const MISSING = 4
const SURPLUS = 5
const UNLISTED = 1

/** The most changes to make to a loadout, and the most candidates to try for each. */
const MAX_STEPS = 60
const MAX_REFUSALS = 8
/** If no single change helps, pairs of changes are tried. This is how many changes are tried as the first of a pair. */
const MAX_DETOURS = 24

/**
 * Wargear items and their numbers. `place` is the item's position among those in the imported list, from 1, or 0 for
 * any item that isn't listed.
 */
type Items = readonly (readonly [place: number, n: number])[]

/** How many of each listed item the models still lack; negative if they have too many. */
type Balance = number[]

interface Task {
  /** Model types. Those with gear that the imported list doesn't name come last. */
  likeliest: readonly CompModel[]
  composition: Composition
  size: number
  wanted: Readonly<Balance>
  fixed: ReadonlyMap<CompModel, Items>
  options: ReadonlyMap<WeaponOption, Items>
}

function taskOf(composition: Composition, size: number, listed: ListedAmounts, wording: LoadoutNames): Task {
  const places = new Map([...listed.keys()].map((key, at) => [key, at + 1]))
  const placed = <K>(map: ReadonlyMap<K, ItemAmounts>): Map<K, Items> =>
    new Map(
      [...map].map(([key, amounts]) => [key, [...amounts].map(([item, n]) => [places.get(item) ?? 0, n])]),
    )
  const fixed = placed(wording.fixed)
  for (const [model, keys] of wording.gear) {
    const told = keys.flatMap((key): Items => (places.has(key) ? [[places.get(key)!, 1]] : []))
    if (told.length) fixed.set(model, [...fixed.get(model)!, ...told])
  }
  const bearsUnlisted = (model: CompModel) => wording.gear.get(model)!.some((key) => !places.has(key))
  return {
    // Model types with unlisted gear come last but stay possible: many lists leave out gear other than weapons.
    likeliest: [...composition.models].sort((a, b) => Number(bearsUnlisted(a)) - Number(bearsUnlisted(b))),
    composition,
    size,
    wanted: [0, ...listed.values()],
    fixed,
    options: placed(wording.options),
  }
}

const costAt = (place: number, left: number): number =>
  left > 0 ? left * MISSING : -left * (place === 0 ? UNLISTED : SURPLUS)

/**
 * Subtracts items from those still needed to match the list. Returns how much worse the match gets; negative if it
 * improves.
 */
function take(balance: Balance, items: Items, times: number): number {
  let cost = 0
  for (const [place, n] of items) {
    const before = balance[place]!
    const after = before - n * times
    balance[place] = after
    cost += costAt(place, after) - costAt(place, before)
  }
  return cost
}

interface State {
  comp: UnitComp
  /** The picks of each model type in the unit. */
  held: ReadonlyMap<CompModel, Readonly<PickMap>>
  balance: Balance
  distance: number
}

const distanceOf = (balance: Readonly<Balance>): number =>
  balance.reduce((sum, left, place) => sum + costAt(place, left), 0)

function stateOf(task: Task, saved: UnitComp): State {
  const comp = clampComp(task.composition, task.size, saved)
  const balance = [...task.wanted]
  const held = new Map<CompModel, Readonly<PickMap>>()
  for (const model of task.composition.models) {
    const n = comp.counts[model.name] ?? 0
    if (n <= 0) continue
    const picks = modelAlloc(model, comp)
    held.set(model, picks)
    take(balance, task.fixed.get(model)!, n)
    for (const group of model.weaponGroups) {
      for (const option of group.options) take(balance, task.options.get(option)!, picks[optKey(option)] ?? 0)
    }
  }
  return { comp, held, balance, distance: distanceOf(balance) }
}

// ---- Changes ----

interface Change {
  cost: number
  /** Set if the change picks an option that the imported list doesn't name and that isn't the default. */
  unfounded?: boolean
  counts?: Readonly<Record<string, number>>
  picks: readonly (readonly [CompModel, PickMap])[]
}

const plus = (picks: Readonly<PickMap>, option: WeaponOption | undefined, n: number): PickMap =>
  option ? { ...picks, [optKey(option)]: (picks[optKey(option)] ?? 0) + n } : { ...picks }

const isUnlisted = (items: Items): boolean => items.length > 0 && items.every(([place]) => place === 0)

/**
 * Lists the possible changes to the options of each model type: models can swap an option for another, take one more,
 * or drop one.
 */
function pickChanges({ options }: Task, { comp, held, balance }: State): Change[] {
  const changes: Change[] = []
  const itemsOf = (option: WeaponOption | undefined): Items => (option ? options.get(option)! : [])
  for (const [model, picks] of held) {
    for (const group of model.weaponGroups) {
      const one = isPickOne(group)
      const free = one ? 0 : groupCap(group, comp.counts[model.name]!) - countPicks(group, picks)
      const carried = group.options.filter((option) => (picks[optKey(option)] ?? 0) > 0)
      for (const from of one ? carried : [undefined, ...carried]) {
        for (const to of one ? group.options : [undefined, ...group.options]) {
          if (from === to) continue
          const most = from ? picks[optKey(from)]! : free
          const trial = [...balance]
          let cost = 0
          let best = { cost: Number.POSITIVE_INFINITY, n: 0 }
          for (let n = 1; n <= most; n++) {
            cost += take(trial, itemsOf(from), -1) + take(trial, itemsOf(to), 1)
            if (cost >= best.cost) break
            best = { cost, n }
          }
          if (best.n) {
            changes.push({
              cost: best.cost,
              unfounded: one && to !== group.options[0] && isUnlisted(itemsOf(to)),
              picks: [[model, plus(plus(picks, from, -best.n), to, best.n)]],
            })
          }
        }
      }
    }
  }
  return changes
}

/** Number of model types that can have the option. */
const bearersOf = ({ models }: Composition, { name }: WeaponOption): number =>
  models.filter(({ weaponGroups }) =>
    weaponGroups.some((group) => group.options.some((own) => own.name === name)),
  ).length

/** The picks of a model type after a model has joined or left. A new model gets the options that fit the list best. */
function picksAfter(
  task: Task,
  balance: Balance,
  model: CompModel,
  before: Readonly<PickMap> | undefined,
  models: number,
  joins: 1 | -1,
): PickMap {
  let picks: PickMap = { ...before }
  take(balance, task.fixed.get(model)!, joins)
  for (const group of model.weaponGroups) {
    const choices = group.options.filter((option) => joins > 0 || (picks[optKey(option)] ?? 0) > 0)
    const costs = choices.map((option) => take([...balance], task.options.get(option)!, joins))
    const least = Math.min(...costs)
    const full = countPicks(group, picks) > groupCap(group, models)
    const fitting = choices.filter((_, at) => costs[at] === least)
    // Prefer the option that the fewest model types can have: other models can take the common ones.
    if (joins > 0 && least < 0)
      fitting.sort((a, b) => bearersOf(task.composition, a) - bearersOf(task.composition, b))
    const option = isPickOne(group) || least < 0 || full ? fitting[0] : undefined
    if (!option) continue
    take(balance, task.options.get(option)!, joins)
    picks = plus(picks, option, joins)
  }
  return picks
}

/**
 * The models that leave and join when one type replaces another. A weapons team replaces two plain models, and vice
 * versa.
 */
function swapped(composition: Composition, from?: CompModel, to?: CompModel): [CompModel, 1 | -1][] {
  const together = (model: CompModel | undefined, other: CompModel | undefined): CompModel[] => {
    if (!model) return []
    const mate = teamOf(composition, model) ?? (other && teamOf(composition, other) && model)
    return mate ? [model, mate] : [model]
  }
  return [
    ...together(from, to).map((model): [CompModel, -1] => [model, -1]),
    ...together(to, from).map((model): [CompModel, 1] => [model, 1]),
  ]
}

/**
 * Changes that replace a model by one of another type, or that add or remove a model that doesn't count towards the
 * unit's size.
 */
function modelChanges(task: Task, state: State): Change[] {
  const { counts } = state.comp
  const { models } = task.composition
  if (models.length < 2) return []
  const countOf = (model: CompModel): number => counts[model.name] ?? 0
  const leaving = models.filter((model) => countOf(model) > (model.fill ? 0 : (model.min ?? 0)))
  const mostOf = ({ max = task.size, sizeRules }: CompModel) => applySizeRules(max, sizeRules, task.size)
  const joining = task.likeliest.filter((model) => model.fill || countOf(model) < mostOf(model))
  const pairs = [undefined, ...leaving].flatMap((from) =>
    [undefined, ...joining].flatMap((to) => {
      const fits = from && to ? from !== to && !from.beyondSize && !to.beyondSize : (from ?? to)?.beyondSize
      return fits ? [{ from, to }] : []
    }),
  )
  return pairs.map(({ from, to }) => {
    const balance = [...state.balance]
    const counted = { ...counts }
    const picks = new Map<CompModel, PickMap>()
    for (const [model, joins] of swapped(task.composition, from, to)) {
      const n = (counted[model.name] ?? 0) + joins
      const before = picks.get(model) ?? state.held.get(model)
      counted[model.name] = n
      picks.set(model, picksAfter(task, balance, model, before, n, joins))
    }
    return { cost: distanceOf(balance) - state.distance, counts: counted, picks: [...picks] }
  })
}

/** The loadout after a change. Options that were chosen model by model are distributed again. */
function compAfter({ comp, held }: State, { counts = comp.counts, picks }: Change): UnitComp {
  const weapons = Object.fromEntries([...held, ...picks].map(([model, own]) => [model.name, own]))
  return { counts, weapons }
}

const changesOf = (task: Task, state: State): Change[] =>
  [...pickChanges(task, state), ...modelChanges(task, state)].sort((a, b) => a.cost - b.cost)

/** The state after the legal change that brings the loadout closest to the list. Undefined if none helps. */
function nearer(task: Task, state: State): State | undefined {
  const founded = changesOf(task, state).filter(({ unfounded }) => !unfounded)
  for (const change of founded.slice(0, MAX_REFUSALS)) {
    if (change.cost >= 0) return undefined
    const next = stateOf(task, compAfter(state, change))
    if (next.distance < state.distance) return next
  }
  return undefined
}

/** The loadout after two changes that only together bring it closer to the list. Undefined if no such pair is found. */
function nearerByTwo(task: Task, state: State, mayUnfounded: boolean): State | undefined {
  const changes = changesOf(task, state).filter(({ unfounded }) => mayUnfounded || !unfounded)
  for (const change of changes.slice(0, MAX_DETOURS)) {
    const detour = stateOf(task, compAfter(state, change))
    const next = nearer(task, detour)
    if (next && next.distance < state.distance) return next
  }
  return undefined
}

/** Makes the change that brings the loadout closest to the imported list, and repeats this until no change helps. */
function nearest(task: Task, from: State, mayUnfounded = false): State {
  let state = from
  for (let step = 0; step < MAX_STEPS && state.distance > 0; step++) {
    const next = nearer(task, state) ?? nearerByTwo(task, state, mayUnfounded)
    if (!next) break
    state = next
  }
  return state
}

const missingIn = ({ balance }: State): number => balance.reduce((sum, left) => sum + Math.max(0, left), 0)

export interface LoadoutFit {
  comp: UnitComp
  /** How much the loadout differs from the list; 0 if it has exactly what is listed. */
  distance: number
}

/** How many of each listed item a loadout lacks, by key. */
export function missingFromLoadout(
  composition: Composition,
  size: number,
  listed: ListedAmounts,
  wording: LoadoutNames,
  comp: UnitComp,
): Map<string, number> {
  const { balance } = stateOf(taskOf(composition, size, listed, wording), comp)
  return new Map([...listed.keys()].map((key, at) => [key, Math.max(0, balance[at + 1]!)]))
}

/**
 * Returns the legal loadout that comes closest to the listed wargear. Possible changes are ranked by a quick estimate,
 * and only the best are checked against the rules.
 */
export function fitLoadout(
  composition: Composition,
  size: number,
  listed: ListedAmounts,
  wording: LoadoutNames,
  guess: UnitComp = defaultComp(composition, size),
): LoadoutFit {
  const task = taskOf(composition, size, listed, wording)
  const plain = nearest(task, stateOf(task, guess))
  const lacking = missingIn(plain)
  const wider = lacking ? nearest(task, plain, true) : plain
  // `wider` may have options that the list doesn't name. Use it only if it lacks fewer listed items than `plain`.
  const { comp, distance } = missingIn(wider) < lacking ? wider : plain
  return { comp, distance }
}

/** The best loadout found for an imported unit, and the input that it was found with. */
export interface BestLoadoutFit extends LoadoutFit, ListedGear {
  wording: LoadoutNames
  guess: UnitComp
}

/**
 * In "10 Warriors (gauss flayer)", all ten have a gauss flayer. So an item without a number is counted as often as the
 * unit usually has it, if that fits the list better.
 */
export function withUsualItemCounts(
  composition: Composition,
  size: number,
  { listed, counted, wording, guess, comp }: BestLoadoutFit,
): UnitComp {
  const task = taskOf(composition, size, listed, wording)
  const [start, found] = [stateOf(task, guess), stateOf(task, comp)]
  const carried = (at: number) => task.wanted[at + 1]! - start.balance[at + 1]!
  const numbers = [...listed].map(
    ([key, n], at) => [key, n > 1 || counted.has(key) ? n : Math.max(1, carried(at))] as const,
  )
  const forAll = taskOf(composition, size, new Map(numbers), wording)
  const isUsual = numbers.every(([, n], at) => n === carried(at))
  const likely = isUsual ? start : stateOf(task, nearest(forAll, stateOf(forAll, comp)).comp)
  const isNearer = likely.balance[0]! > found.balance[0]! && missingIn(likely) <= missingIn(found)
  return isNearer ? likely.comp : comp
}
