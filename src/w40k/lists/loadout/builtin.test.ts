/*
 * Runs the default, clamp, edit, summary and per-model functions over the datasheets of edition
 * 11e instead of hand-made units. A generator yields distinct pairs of composition and size, and
 * the broad tests feed them defaults, seeded random loadouts or random edits. Two of these tests
 * collect problems in a list, so a single run names the failing units. Datasheets and many
 * loadouts are deep-frozen, so a function that writes to its input throws instead of spoiling
 * later cases. The table at the end checks printed weapon limits on named units.
 */
import { expect, test } from 'vitest'
import type { Composition, Datasheet } from '@/w40k/data/records'
import { getEditionFactions, getUnit } from '@/w40k/data/registry'
import type { PickMap, UnitComp } from '../records'
import { clampComp } from './clamp'
import { foldInstances } from './composition'
import { defaultComp } from './defaults'
import { setCount, setWeaponCount } from './edit'
import { modelLoadouts } from './instances'
import { optKey } from './nameKeys'
import { loadoutSummary } from './summary'
import { rosterShape } from './unitSizes'

/**
 * Freezes the value in place and returns the same reference, not a copy. An object is frozen
 * before its contents are visited, so a cycle ends, but the contents of an object that was already
 * frozen are not visited.
 */
function deepFreeze<T>(value: T): T {
  if (value && typeof value === 'object' && !Object.isFrozen(value)) {
    Object.freeze(value)
    for (const inner of Object.values(value)) deepFreeze(inner)
  }
  return value
}

interface Shape {
  name: string
  sheet: Datasheet
  index: number
  allied: boolean
  composition: Composition
  size: number
}

/** Every datasheet at every size, as a unit of its own army and as an ally, without duplicates. */
function* shapes(): Generator<Shape> {
  // Shared by all factions, so a composition that occurs twice at the same size is tested once,
  // under the name of the first datasheet that had it.
  const seen = new Set<string>()
  for (const faction of getEditionFactions('11e')) {
    for (const sheet of deepFreeze(faction.units) as Datasheet[]) {
      for (const allied of [false, true]) {
        const tiers = (allied ? sheet.alliedPricing : sheet.pricing) ?? []
        // A datasheet without price rows is still tried once, at index 0.
        for (let index = 0; index < Math.max(1, tiers.length); index++) {
          const { composition, size } = rosterShape(sheet, index, allied)
          const text = JSON.stringify([composition, size])
          if (!composition || seen.has(text)) continue
          seen.add(text)
          yield {
            name: `${faction.id}: ${sheet.name}, tier ${index}`,
            sheet,
            index,
            allied,
            composition,
            size,
          }
        }
      }
    }
  }
}

/** A random generator with a seed, so that a failure can be reproduced. */
function random(seed: number): (below: number) => number {
  let state = seed
  return (below) => {
    // `Math.imul` keeps the low 32 bits and `>>> 0` makes them unsigned, so the result runs from 0
    // to `below - 1`. Seed 7 gives the state 1025555898, about 0.239 of 2 ** 32, so a first
    // `next(5)` returns 1.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return Math.floor((state / 2 ** 32) * below)
  }
}

function anyComp(composition: Composition, size: number, next: (below: number) => number): UnitComp {
  const counts: Record<string, number> = {}
  const weapons: Record<string, PickMap> = {}
  for (const model of composition.models) {
    // `next(5)` is 0 about one time in five, which leaves the type out altogether. Otherwise the
    // number runs from 0 to `size + 1`, so it can exceed the unit.
    if (next(5)) counts[model.name] = next(size + 2)
    const picks: PickMap = {}
    for (const group of model.weaponGroups) {
      for (const option of group.options) if (next(2)) picks[optKey(option)] = next(size + 2)
    }
    if (next(5)) weapons[model.name] = picks
  }
  return { counts, weapons }
}

/**
 * `clampComp` caches by object identity and stores its result as its own answer. Without a new
 * object, a second clamp would just read the cache and prove nothing.
 */
const copy = (comp: UnitComp): UnitComp => JSON.parse(JSON.stringify(comp))

test('every built-in datasheet has a complete default loadout, and clamping leaves a legal loadout as it is', () => {
  const faults: string[] = []
  for (const { name, composition, size } of shapes()) {
    const usual = deepFreeze(defaultComp(composition, size))
    if (JSON.stringify(clampComp(composition, size, copy(usual))) !== JSON.stringify(usual)) {
      faults.push(`${name}: default loadout ${JSON.stringify(usual)}`)
    }
    // Models beyond the size are not part of it. The others must add up to it exactly, and the
    // check for negative numbers is needed because -1 and 6 also make 5.
    const within = composition.models
      .filter((model) => !model.beyondSize)
      .map((model) => usual.counts[model.name] ?? 0)
    if (within.some((n) => n < 0) || within.reduce((sum, n) => sum + n, 0) !== size) {
      faults.push(`${name}: ${size} models are ${JSON.stringify(usual.counts)}`)
    }
    // The seed restarts for each shape, so a failure doesn't depend on the shapes tested before
    // it.
    const next = random(7)
    for (let round = 0; round < 12; round++) {
      const saved = deepFreeze(anyComp(composition, size, next))
      const once = deepFreeze(clampComp(composition, size, saved))
      const twice = clampComp(composition, size, copy(once))
      if (JSON.stringify(twice) !== JSON.stringify(once)) {
        faults.push(`${name}: ${JSON.stringify({ saved, once, twice })}`)
        break
      }
    }
  }
  expect(faults).toEqual([])
})

test('a combination of old option names never matches one that a model can have today', () => {
  const faults: string[] = []
  for (const { name, composition, size } of shapes()) {
    const { counts } = defaultComp(composition, size)
    for (const { from } of composition.optionMigrations ?? []) {
      for (const model of from.length > 1 ? composition.models : []) {
        const weapons = { [model.name]: Object.fromEntries(from.map((key) => [key, 1])) }
        // Without the migrations, the old names are judged against today's options as they stand.
        // If they all survived together, the migration would rewrite a loadout that is legal now.
        const today = clampComp({ ...composition, optionMigrations: [] }, size, { counts, weapons })
        const picks = foldInstances(today.inst?.[model.name]) ?? today.weapons[model.name]
        if (from.every((key) => picks?.[key])) faults.push(`${name}: ${from.join(' + ')}`)
      }
    }
  }
  expect(faults).toEqual([])
})

test('every built-in datasheet can be edited, and its loadout can be read as lines and by model', () => {
  for (const { composition, size, sheet, index, allied } of shapes()) {
    const next = random(3)
    let comp = defaultComp(composition, size)
    for (const model of composition.models) {
      // Clamped after each edit, because the next edit starts from this loadout and the random
      // number may be too high.
      comp = clampComp(composition, size, setCount({ composition, size, comp }, model.name, next(size + 2)))
      for (const group of model.weaponGroups) {
        // An empty group makes this `next(0)`, which is 0, so the option is undefined and the
        // group is skipped.
        const option = group.options[next(group.options.length)]
        if (!option || model.perModel) continue
        const n = comp.counts[model.name] ?? 0
        const place = { model: model.name, group, key: optKey(option) }
        const edited = setWeaponCount({ composition, size, comp }, place, next(n + 2))
        comp = deepFreeze(clampComp(composition, size, edited))
      }
    }
    const unit = { tierIndex: index, comp, ...(allied && { alliedFactionId: 'x' }) }
    const models = modelLoadouts(sheet, unit, size).reduce((sum, group) => sum + group.count, 0)
    expect(models).toBe(Object.values(comp.counts).reduce((sum, n) => sum + Math.max(0, n), 0))
    // The result isn't compared with anything: this step passes if the summary can be built
    // without throwing.
    loadoutSummary(composition, size, comp, true)
  }
})

/** Limits printed as "For every N models, one of the following". A saved loadout with more is corrected. */
test.each<[faction: string, unit: string, models: number, names: string[], most: number]>([
  ['black-templars', 'crusader-squad', 10, ['Power fist', 'Pyreblaster'], 2],
  ['drukhari', 'reavers', 3, ['Cluster Caltrops', 'Grav Talon'], 1],
  ['drukhari', 'reavers', 3, ['Blaster', 'Heat lance'], 1],
  ['drukhari', 'reavers', 6, ['Blaster', 'Heat lance'], 2],
  ['aeldari', 'ynnari-reavers', 3, ['Blaster', 'Heat lance'], 1],
  ['blood-angels', 'death-company-marines', 5, ['Hand flamer', 'Inferno pistol', 'Plasma pistol'], 1],
])('%s: %s of %i models have %j at most %i times in total', (faction, id, models, names, most) => {
  const sheet = getUnit('11e', faction, id)!
  const tierIndex = sheet.pricing.findIndex((row) => row.models === models)
  const { composition, size } = rosterShape(sheet, tierIndex)
  const isMeant = (text: string) => names.some((name) => text.toLowerCase().includes(name.toLowerCase()))
  const counts: Record<string, number> = {}
  const weapons: Record<string, PickMap> = {}
  for (const model of composition!.models) {
    // Asks for more models than fit if there are several types, and below for one of each matching
    // option, so that the clamp has to cut.
    counts[model.name] = model.fill ? size : 1
    const options = model.weaponGroups.flatMap((group) => group.options)
    const meant = options.filter((option) => isMeant(option.name))
    weapons[model.name] = Object.fromEntries(meant.map((option) => [optKey(option), 1]))
  }
  const comp = clampComp(composition!, size, { counts, weapons })
  const fielded = modelLoadouts(sheet, { tierIndex, comp }, size).map(
    ({ count, ranged, melee, gear }) => count * [...ranged, ...melee, ...gear].filter(isMeant).length,
  )
  const sum = fielded.reduce((total, n) => total + n, 0)
  // The first check keeps the test from passing merely because the names match nothing.
  expect([sum > 0, sum <= most]).toEqual([true, true])
})
