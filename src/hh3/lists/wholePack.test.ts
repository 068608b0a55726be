/*
 * Runs the rules code over every unit of the real data pack, so that an entry the code can't
 * handle is reported by faction and unit name. The first three tests collect fault texts through
 * `ofAllUnits` and compare the whole list with an empty one, so a single run names every fault
 * instead of stopping at the first. The last test compares the pack with a fixed list of one-sided
 * armies.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { expect, test } from 'vitest'
import type { HH3Data, HH3Unit } from '../data/records'
import { modelsAsEquipped } from '../datasheets/profiles'
import { deepFreeze } from '../testing/records'
import { validateConfig } from './configChecks'
import { configuredLoadout } from './loadout'
import { modelCount, modelMaxCount, unitModelTotal } from './modelCounts'
import { offeredGroups, optionHeadroom } from './offers'
import { allegiancesOf, drawsSharedAstartes, LEGIONS_SHARED_LIST } from './pack'
import { unitCost, unitMinCost } from './unitCost'

const PACK = join(import.meta.dirname, '../../../server/files/data/hh3.json')
/**
 * One frozen object serves all the tests, so that a function writing to its input can't change
 * what a later test sees.
 */
const data: HH3Data = deepFreeze(JSON.parse(readFileSync(PACK, 'utf8')))

/** The results of `find` for all units, each with the unit's name before it. */
const ofAllUnits = (find: (unit: HH3Unit, listId: string) => string[]): string[] =>
  data.factions.flatMap(({ id, units }) =>
    units.flatMap((unit) => find(unit, id).map((fault) => `${id}/${unit.name}: ${fault}`)),
  )

/** Whether the issue is only a compulsory choice without a default, which the player still has to make. */
const isOpenChoice = (issue: string) => issue.endsWith('(every model carries it)')

test('every unit in the data pack is legal without any choices, and then costs its minimum price', () => {
  // An `undefined` config means that nothing has been chosen yet. Compulsory choices still open
  // are expected in that state, so they are filtered out first.
  const faults = ofAllUnits((unit) => [
    ...validateConfig(unit, undefined).filter((issue) => !isOpenChoice(issue)),
    ...(unitCost(unit) === unitMinCost(unit) ? [] : [`costs ${unitCost(unit)}, not ${unitMinCost(unit)}`]),
    ...(unitModelTotal(unit, undefined) > 0 ? [] : ['has no models']),
    ...unit.models
      .filter((model) => modelMaxCount(model) === 0)
      .map((model) => `no ${model.name} may be had`),
  ])
  expect(faults).toEqual([])
})

test('a model with a jump pack, a jetbike, other armour or a better crew fights with that profile', () => {
  const faults = ofAllUnits((unit) =>
    unit.models.flatMap(({ name, variants = [], crews = [], weaponGroups = [] }) =>
      [...variants, ...crews].flatMap(({ label, ...profile }) => {
        // Choices are keyed by model name and group index, so the second group of a model gives
        // `name#1`. A label that no group offers gives -1, which does no harm if it is an upgrade,
        // as the key is then unused.
        const at = weaponGroups.findIndex(({ options }) => options.some((option) => option.name === label))
        // Every model of this name takes the option: five models give 5, and a model that starts
        // at none still gets 1.
        const all = { [label]: Math.max(1, modelCount(unit, undefined, name)) }
        const isUpgrade = unit.upgrades?.some((upgrade) => upgrade.name === label)
        const config = isUpgrade
          ? { upgrades: { [label]: true as const } }
          : { choices: { [`${name}#${at}`]: all } }
        const worn = modelsAsEquipped(unit, config).find((model) => model.name === name)
        // Laying the profile over the worn model changes nothing exactly when the model already
        // has all those values. A model that isn't found is `undefined` and so counts as a fault.
        return isDeepStrictEqual({ ...worn, ...profile }, worn) ? [] : [`${name}, ${label}`]
      }),
    ),
  )
  expect(faults).toEqual([])
})

/** Picks that break a rule although the unit is offered them. Groups that ask for several picks are left aside. */
function unsoundOffers(unit: HH3Unit, legion: string, tried: Set<string>): string[] {
  // Issues that exist before any pick are subtracted below, so that only those caused by the pick
  // count.
  const before = validateConfig(unit, undefined)
  return offeredGroups(unit, undefined, { legion }).flatMap((offer) => {
    const { key, group, bearers, choosable } = offer
    // The minimum counts for each bearer: a minimum of 1 with five bearers needs 5 picks and is
    // skipped, while with no bearers it counts as 1 and is tried.
    if ((group.min ?? 0) * Math.max(1, bearers) > 1) return []
    return choosable.flatMap(({ name }) => {
      const place = `${key}/${name}`
      if (tried.has(place) || optionHeadroom(unit, undefined, offer, name) < 1) return []
      // Marked only after the headroom check, so an option without room under one Legion still
      // gets its turn under the next.
      tried.add(place)
      const config = { choices: { [key]: { [name]: 1 } } }
      const carried = configuredLoadout(unit, config, { legion }).flatMap((block) => block.lines)
      const shown = carried.some((line) => line.name === name)
      const issues = validateConfig(unit, config).filter((issue) => !before.includes(issue))
      return [...issues, ...(shown ? [] : [`${name} of ${key} isn't carried`])]
    })
  })
}

test('no option offered to a unit in the data pack makes it illegal', () => {
  const legions = data.factions.map(({ id }) => id).filter((id) => drawsSharedAstartes(data, id))
  const faults = ofAllUnits((unit, listId) => {
    // Try each option only once, since most are the same for all Legions.
    const tried = new Set<string>()
    // Units of the shared list are tried under each Legion that draws on it, other units only
    // under their own list.
    return (listId === LEGIONS_SHARED_LIST ? legions : [listId]).flatMap((legion) =>
      unsoundOffers(unit, legion, tried),
    )
  })
  expect(faults).toEqual([])
})

test('an army list whose units are all Loyalist, or all Traitor, offers no other allegiance', () => {
  const bound = data.factions.flatMap(({ id }) => {
    const sides = allegiancesOf(data, id)
    return sides.length > 1 ? [] : [[id, ...sides]]
  })
  // The order matters, as it follows the order of the factions in the pack.
  expect(bound).toEqual([
    ['knights-errant', 'loyalist'],
    ['anathema-psykana', 'loyalist'],
    ['divisio-assassinorum', 'loyalist'],
    ['daemons-of-the-ruinstorm', 'traitor'],
    ['cults-abominatio', 'traitor'],
  ])
})
