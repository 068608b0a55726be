/*
 * Feeds outdated picks to migrateNames, or the text of an old printed list to parseHH3List, and
 * compares the picks, validity and cost that come out. Cases about a lone unit go through
 * migrated, which wraps the config in a force and reads it back; those that depend on the Legion
 * or on an added detachment build their force with forceWith. Units, list positions and prices
 * come from the served pack, so a change of that data can alter a result while the code stays the
 * same.
 */
import { expect, test } from 'vitest'
import { battleUnits } from '@/hh3/battle/units'
import type { HH3Unit } from '@/hh3/data/records'
import { validateConfig } from '@/hh3/lists/configChecks'
import { configuredLoadout } from '@/hh3/lists/loadout'
import { migrateNames } from '@/hh3/lists/nameChanges'
import { groupKeyOf } from '@/hh3/lists/optionGroups'
import type { HH3FillConfig } from '@/hh3/lists/records'
import { unitCost } from '@/hh3/lists/unitCost'
import { parseHH3List } from '@/hh3/sharing/readListText'
import {
  data,
  emptyForceOf,
  forceWith,
  groupKeyOffering,
  unit,
  withChangedSlotFill,
} from './testing/served.ts'

// Forces that were saved or printed by an earlier version, or with an earlier pack.

/** Updates the picks of a unit that was saved with an earlier pack. */
function migrated({ id }: HH3Unit, factionId: string, config: HH3FillConfig): HH3FillConfig | undefined {
  // The lone fill goes into Command#0 whatever role the unit really has, as only its config is
  // read back. The force is always one of Iron Warriors, so factionId alone tells which list the
  // unit was saved from.
  const force = emptyForceOf('iron-warriors')
  const [primary, ...others] = force.detachments
  const fill = { slotKey: 'Command#0', role: 'Command', prime: false, factionId, unitId: id, config }
  const stored = { ...force, detachments: [{ ...primary!, fills: [fill] }, ...others] }
  return migrateNames(data, stored).detachments[0]!.fills[0]!.config
}

// The last column is what the move adds to the price: the Praetor costs the same afterwards, the
// Librarian 5 points more.
test.each([
  ['Praetor', 'Shrapnel bolter', 'Bayonet', 0],
  ['Librarian In Terminator Armour', 'Tartaros', 'Vigil Pattern Storm Shield', 5],
])(
  '%s: an option saved together with a %s moves to the list for that combination: %s',
  (name, pick, beside, more) => {
    const officer = unit(name)
    const [{ name: model }] = officer.models as [HH3Unit['models'][0]]
    // Both results are spread into one choices object, so the two options have to come from
    // different lists: with equal keys the second pick would replace the first.
    const picked = (option: string) => ({ [groupKeyOffering(officer, model, option)]: { [option]: 1 } })
    const config = { choices: { ...picked(pick), ...picked(beside) } }
    const now = migrated(officer, 'legiones-astartes', config)
    // The stored picks must be invalid to begin with. Otherwise the next check would pass even if
    // migrateNames changed nothing.
    expect(validateConfig(officer, config)).not.toEqual([])
    expect(validateConfig(officer, now)).toEqual([])
    expect(unitCost(officer, now)).toBe(unitCost(officer, config) + more)
  },
)

test('a saved item that is cheaper for one Legion, such as a Banestrike combi-bolter, moves to that Legion’s list', () => {
  const gun = 'Banestrike combi-bolter'
  const force = forceWith({ legion: 'sons-of-horus' }, [], {
    'primary/Command#0': 'Centurion in Terminator Armour',
  })
  const officer = unit('Centurion in Terminator Armour')
  // The list is found through the Combi-melta, an option that it does offer, and the Banestrike
  // gun is then stored under that key, as an older save would have it.
  const key = groupKeyOffering(officer, 'Cataphractii Centurion', 'Combi-melta')
  const stored = withChangedSlotFill(force, 'primary', 'Command#0', {
    config: { choices: { [key]: { [gun]: 1 } } },
  })
  const { config } = migrateNames(data, stored).detachments[0]!.fills[0]!
  expect(validateConfig(officer, config)).toEqual([])
  expect(unitCost(officer, config)).toBe(officer.points! + 5)
})

test('the units of a saved Iron Tercio move to the army list that it uses now, and keep their picks', () => {
  const [castellax, priest] = [
    'Support - Castellax Battle Maniple or Thallax Cohort Unit only',
    'Troops - Tech-Priest unit only',
  ]
  const force = forceWith({ legion: 'solar-auxilia' }, ['iron-tercio'], {
    [`iron-tercio/${castellax}#0`]: 'Castellax Battle Maniple',
    [`iron-tercio/${priest}#0`]: 'Tech-Priest',
  })
  const configs: HH3FillConfig[] = [
    { choices: { 'Castellax#0': { 'Pair of power blades': 1 } } },
    { choices: { 'Tech-Priest#0': { Cybernetica: 1 }, 'Tech-Priest#7': { 'Power fist': 1 } } },
  ]
  // Configs are paired with fills by position, so the Castellax has to come before the Tech-Priest
  // in both places. Setting factionId to mechanicum recreates the old army list of these units.
  const stored = force.detachments.map((detachment) => ({
    ...detachment,
    fills: detachment.fills.map((fill, at) => ({ ...fill, factionId: 'mechanicum', config: configs[at] })),
  }))
  const before = { ...force, detachments: stored }
  // Even before the update, battleUnits gives both units the Legion of the force and not the list
  // that is stored in their fills.
  expect(battleUnits(data, before, 0).map(({ legion }) => legion)).toEqual(['solar-auxilia', 'solar-auxilia'])
  // forceWith appends added detachments, so the Tercio is the last one. The Castellax keeps its
  // key, while the power fist of the Tech-Priest goes from list 7 to list 3.
  expect(migrateNames(data, before).detachments.at(-1)!.fills).toMatchObject([
    { factionId: 'solar-auxilia', config: configs[0] },
    { factionId: 'solar-auxilia', config: { choices: { 'Tech-Priest#3': { 'Power fist': 1 } } } },
  ])
})

// Each row holds the unit's printed line, its faction, its detachment, the kit printed below it
// and the config to expect. One kit line covers the whole squad: a single Shrapnel pistol in the
// text becomes 1 for the Sergeant and 4 for the Legionaries.
test.each<
  [line: string, faction: string, detachment: string, kit: string, config: HH3FillConfig | undefined]
>([
  [
    'Tactical Support Squad — 77 pts',
    'Iron Warriors',
    'Tactical Support',
    'Flamer, Shrapnel pistol',
    { choices: { 'Sergeant#2': { 'Shrapnel pistol': 1 }, 'Legionary#2': { 'Shrapnel pistol': 4 } } },
  ],
  [
    'Headhunter Kill Team — 150 pts',
    'Alpha Legion',
    'Army Vanguard',
    'Every Model in this Unit may have melta bombs',
    { upgrades: { 'Melta bombs': true } },
  ],
  [
    'Secutarii Cohort — 165 pts',
    'Legio Titanicus',
    'Titan Ordinal Primary Detachment',
    'Arc lance',
    undefined,
  ],
])('a list printed by an earlier version can be read: %s', (line, faction, detachment, kit, config) => {
  const head = ['Game: The Horus Heresy', `Faction: ${faction} · Traitor`, 'Total: 1 / 3000 pts']
  const read = parseHH3List(data, ['Old', ...head, detachment, line, `· ${kit}`].join('\n'))!
  // Fills are gathered from all detachments, so the test demands that the unit is read exactly
  // once without fixing where it lands.
  const fills = read.roster.detachments.flatMap((each) => each.fills)
  expect(fills).toHaveLength(1)
  // toMatchObject needs an object to compare with, so the row that expects no config takes the
  // other branch. There the arc lance must leave no picks behind.
  if (config) expect(fills[0]!.config).toMatchObject(config)
  else expect(fills[0]!.config).toBeUndefined()
})

test('a trait that was saved for each model of a unit of Brutes is now saved once for the unit', () => {
  const choices = { 'Brutes#0': { 'Infernal Tempest': 3 } }
  const now = migrated(unit('Ruinstorm Daemon Brutes'), 'daemons-of-the-ruinstorm', { choices })
  expect(now?.choices).toEqual({ 'Brutes#0': { 'Infernal Tempest': 1 } })
})

test.each([
  ['solar-auxilia', 'Lasrifle Section', 'Auxilia Sergeant#0', 'Laspistol'],
  ['solar-auxilia', 'Companion Section', 'Companion#1', 'Hand flamer'],
  ['sons-of-horus', 'Dark Emissary', 'Dark Emmissary#0', 'Plasma pistol'],
  ['imperialis-militia', 'Fire Support Troop', 'Fire Team#0', 'Militia pistol'],
  ['legiones-astartes', 'Assault Squad', 'Legionary#4', 'Heavy chainsword'],
  [
    'night-lords',
    'Contekar Terminator Squad',
    '@upgrade:Any model may replace its volkite cavitor for:#0',
    'Heavy flamer',
  ],
])('%s: a saved %s keeps its picks', (listId, name, key, pick) => {
  const squad = unit(name)
  const now = migrated(squad, listId, { choices: { [key]: { [pick]: 1 } } })
  // The pick is looked for in the finished loadout and not under its old key, since it may have
  // moved to another list. Validity alone wouldn't do, because dropping the pick could also make
  // the config valid.
  const carried = configuredLoadout(squad, now).flatMap(({ lines }) => lines.map((line) => line.name))
  expect(validateConfig(squad, now)).toEqual([])
  expect(carried).toContain(pick)
})

test('a Leviathan has a single claw or a pair, even if it was saved with two single ones', () => {
  const leviathan = unit('Leviathan Dreadnought')
  const [claw, storm] = ['Leviathan siege claw and one meltagun', 'Leviathan storm cannon']
  // The lists at positions 0 and 4 of the model hold the two weapons of the old save.
  const [left, right] = [0, 4].map((at) => groupKeyOf('Leviathan Dreadnought', at)) as [string, string]
  const stored = { choices: { [left]: { [claw]: 1 }, [right]: { [storm]: 1 } } }
  const now = migrated(leviathan, 'legiones-astartes', stored)
  // The single claw disappears from the picks and the storm cannon takes its place in the first
  // list, leaving nothing under the second key.
  expect(now?.choices).toEqual({ [left]: { [storm]: 1 } })
  expect([validateConfig(leviathan, now), unitCost(leviathan, now)]).toEqual([[], 235])
  // With nothing stored for the second list, the same single claw becomes the pair instead.
  const two = migrated(leviathan, 'legiones-astartes', { choices: { [left]: { [claw]: 1 } } })
  expect(two?.choices).toEqual({ [left]: { 'Paired Leviathan siege claws and two meltaguns': 1 } })
})
