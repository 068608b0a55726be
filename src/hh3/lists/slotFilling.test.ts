/*
 * Tests which units a slot accepts, and what becomes of filled slots when a unit is copied, an
 * oath changes or the game data is updated. Most tests build a force with testForce, fill it
 * through withUnits, whose keys join a detachment key and a slot key with a slash, and read a fill
 * back with slotFillOf. Operations return a roster, so the result has to be carried on to the next
 * step. Where data must differ, updated supplies an altered copy of TEST_PACK, which the tests
 * share.
 */
import { expect, test } from 'vitest'
import type { HH3Data, HH3Unit } from '../data/records'
import { detachmentIn, slotFillOf, testForce, withUnits } from '../testing/forces'
import { TEST_PACK } from '../testing/pack'
import { deepFreeze } from '../testing/records'
import { allowance } from './credits'
import { addDetachment, detachmentChoices, unlockedNames, warlordDefsFor } from './detachments'
import { detListOf, removeDetachment, setFillConfig, setFillNotes, setHH3PointsLimit } from './force'
import { modelCount, modelStepMax, modelStepMin, unitModelTotal } from './modelCounts'
import {
  detOaths,
  oathLegionId,
  ritePackagesFor,
  setDetOaths,
  setDetSubFaction,
  setOathChoice,
  setOaths,
} from './muster'
import { migrateNames, nameHash } from './nameChanges'
import { setSubUnitCount } from './optionGroups'
import type { HH3Roster } from './records'
import { armyHasUnit } from './rulesInEffect'
import {
  canBeFilled,
  clearSlot,
  duplicateFill,
  fillSlot,
  slotCandidates,
  warlordDetachmentShown,
} from './slotFilling'
import { fieldedIn, rescueSlots } from './slotRescue'
import { detSlots } from './slots'

// The rows reach different checks. An unknown or filled slot is refused by fillSlot itself, before
// the unit's own rules are looked at. Siege Marshal fails here because Command#0 is not prime; a
// prime Command slot would also admit High Command units.
test.each([
  ['Command#0', 'Line Squad', 'Line Squad is not a Command choice'],
  ['Command#0', 'Siege Marshal', 'Siege Marshal is not a Command choice'],
  ['Troops#0', 'Thrall Band', "Thrall Band is outside this detachment's army list"],
  ['High Command#0', 'Captain Varro', 'Captain Varro fights for the Loyalist cause only'],
  ['Command#1', 'Second Herald', 'an army may include only one model with Consul-Delegatus'],
  ['Command#9', 'Centurion', 'no slot Command#9 in Primary Detachment'],
  ['Command+#0', 'Centurion', 'slot Command+#0 is already filled'],
])('the slot %s refuses %s: %s', (slotKey, name, reason) => {
  // Two rows depend on this First Herald: it occupies Command+#0, and it uses up the one
  // Consul-Delegatus model that Second Herald would need. The traitor allegiance is what bars
  // Captain Varro.
  const force = withUnits(testForce({ allegiance: 'traitor' }), { 'primary/Command+#0': 'First Herald' })
  expect(() => withUnits(force, { [`primary/${slotKey}`]: name })).toThrow(reason)
})

// Fielded units are counted by unitId alone, whatever factionId the fill has, so taking the same
// unit from a second army list doesn't get round the limit.
test('a unit that is also in another army list still counts towards "1 per army"', () => {
  const held = withUnits(testForce(), { 'primary/High Command#0': 'Captain Varro' })
  expect(() => withUnits(held, { 'primary/Command+#0': 'Captain Varro' })).toThrow('limited to 1 per army')
})

// The oath is checked after the role, so the carrier gets as far as this refusal only because it
// does fit a Transport slot.
test('an oath can bar units of a role from a detachment', () => {
  const sworn = setOaths(testForce({ legion: 'blackshields' }), ['On Foot'])
  expect(() => withUnits(sworn, { 'primary/Transport#0': 'Armoured Carrier' })).toThrow(
    'On Foot bars Transport choices from this detachment',
  )
})

// fillSlot adds the advantage only if the unit fits High Command but not Command, and the slot is
// a prime Command slot that isn't tied to one faction.
test('a High Command unit holds a prime Command slot on Special Assignment', () => {
  const force = withUnits(testForce(), { 'primary/Command+#0': 'Siege Marshal' })
  expect(slotFillOf(force, 'primary', 'Command+#0').advantage).toBe('Special Assignment')
})

test('the candidates for a slot begin with the legion’s own units, each group sorted by name', () => {
  // Wolf Captain comes before Centurion despite the alphabet, because the legion's own units are
  // sorted ahead of the shared list. Both Heralds appear, since neither is in the force yet.
  const names = slotCandidates(TEST_PACK, testForce(), 'primary', 'Command#0').map((entry) => entry.unit.name)
  expect(names).toEqual(['Wolf Captain', 'Centurion', 'First Herald', 'Line Champion', 'Second Herald'])
})

test('an empty warlord detachment is shown from 3,000 points on, if the army has a unit that could lead it', () => {
  const shown = (force: HH3Roster) => warlordDetachmentShown(TEST_PACK, force, detachmentIn(force, 'warlord'))
  // The minimum is inclusive: 2,500 points hide the empty detachment and exactly 3,000 show it.
  // Without a legion no unit can fill the Warlord slot, so enough points don't help.
  expect(shown(testForce({ pointsLimit: 2500 }))).toBe(false)
  expect(shown(testForce({ pointsLimit: 3000 }))).toBe(true)
  expect(shown(testForce({ pointsLimit: 3000, legion: undefined }))).toBe(false)
  // Fills are looked at before points, so a unit already placed stays visible in a force below the
  // minimum.
  const filled = withUnits(testForce({ pointsLimit: 2500 }), { 'warlord/Warlord#0': 'Wolf Lord' })
  expect(shown(filled)).toBe(true)
})

test('a copied unit goes into the next free slot that admits it, without the weapon chosen through its prime advantage', () => {
  // Only choices whose key starts with "adv:" are dropped from a copy. The entry under x stands
  // for the rest, which must survive.
  const config = {
    modelCounts: { 'Wolf Captain': 1 },
    choices: { 'adv:Pack Thegn': { 'Frost claw': 1 }, x: { y: 1 } },
  }
  let force = withUnits(testForce(), { 'primary/Command+#0': 'Wolf Captain' })
  force = setFillNotes(
    setFillConfig(force, 'primary', 'Command+#0', config),
    'primary',
    'Command+#0',
    'Old friend',
  )
  // With the force frozen, a copy that wrote to the original roster or its config would throw
  // here.
  force = deepFreeze(force)
  const copy = duplicateFill(TEST_PACK, force, 'primary', 'Command+#0')
  expect(copy).toMatchObject({ detKey: 'primary', slotKey: 'Command#0' })
  // The unit leaves a prime slot for an ordinary one, because duplicateFill ranks free slots that
  // aren't prime first. The fill therefore has prime false and no advantage.
  expect(slotFillOf(copy.roster!, 'primary', 'Command#0')).toEqual({
    slotKey: 'Command#0',
    role: 'Command',
    prime: false,
    factionId: 'space-wolves',
    unitId: 'wolf-captain',
    config: { modelCounts: { 'Wolf Captain': 1 }, choices: { x: { y: 1 } } },
    notes: 'Old friend',
  })
  const herald = withUnits(testForce(), { 'primary/Command#0': 'First Herald' })
  expect(duplicateFill(TEST_PACK, herald, 'primary', 'Command#0').error).toBe(
    'an army may include only one model with Consul-Delegatus',
  )
  // Even the slot that Varro holds refuses a second one, which makes the error final: adding a
  // detachment wouldn't help.
  const varro = withUnits(testForce(), { 'primary/High Command#0': 'Captain Varro' })
  expect(duplicateFill(TEST_PACK, varro, 'primary', 'High Command#0')).toEqual({
    error: 'Captain Varro is limited to 1 per army',
    final: true,
  })
  // Transport#0 itself would admit another carrier, so only a free slot is lacking. The error must
  // not be final, and toEqual would fail if it were.
  const carrier = withUnits(testForce(), { 'primary/Transport#0': 'Armoured Carrier' })
  expect(duplicateFill(TEST_PACK, carrier, 'primary', 'Transport#0')).toEqual({
    error: expect.stringMatching(/^No free Transport slot is left for another Armoured Carrier/),
  })
  // The free slots of the allied detachment are only for its own army list.
  const troops = ['Troops#0', 'Troops#1', 'Troops#2', 'Troops+#0']
  // Fills these four Troops slots of the primary detachment, so that the search has to go on to
  // the allied one.
  const packs = withUnits(
    testForce(),
    Object.fromEntries(troops.map((slotKey) => [`primary/${slotKey}`, 'Grey Pack'])),
  )
  const allied = addDetachment(TEST_PACK, packs, 'allied', { legion: 'mechanicum' })
  // A refusal is reported only from a slot that has the unit's role and draws on its list. The
  // mechanicum slots don't, so the general message comes out.
  expect(duplicateFill(TEST_PACK, allied, 'primary', 'Troops#0').error).toMatch(
    /^No free Troops slot is left/,
  )
})

test('a team starts at its minimum size, and a larger team may have more marksmen', () => {
  const team = TEST_PACK.factions[0]!.units.find((unit) => unit.name === 'Gun Team')!
  // Without a config the counts are the minimums: four loaders and one marksman.
  expect([modelCount(team, undefined, 'Loader'), modelCount(team, undefined, 'Marksman')]).toEqual([4, 1])
  const eight = { modelCounts: { Loader: 8, Marksman: 2 } }
  expect(modelStepMax(team, eight, 'Marksman')).toBe(3)
  // Two marksmen need a team of at least five models, so at least three loaders.
  expect(modelStepMin(team, eight, 'Loader')).toBe(3)
  const armed = {
    subCounts: { 'Field Gun': 2 },
    choices: { '@sub:Field Gun/Gunner#0': { 'Flare shells': 4 } },
  }
  expect(unitModelTotal(team, armed)).toBe(9)
  // A fraction is cut off, not rounded up: 1.7 leaves one gun. The crew's picks shrink with it,
  // here from 4 shells to 2.
  expect(setSubUnitCount(team, armed, 'Field Gun', 1.7)).toEqual({
    subCounts: { 'Field Gun': 1 },
    choices: { '@sub:Field Gun/Gunner#0': { 'Flare shells': 2 } },
  })
})

/** The pack after a data update. */
const updated = (change: (data: HH3Data) => void): HH3Data => {
  // The JSON round trip gives a deep copy, so change may edit it freely without affecting other
  // tests.
  const data: HH3Data = JSON.parse(JSON.stringify(TEST_PACK))
  change(data)
  return deepFreeze(data)
}
/**
 * Returns the unit object itself, so edits made inside updated land in the copied data. The first
 * match wins if several lists have the name.
 */
const unitIn = (data: HH3Data, name: string): HH3Unit =>
  data.factions.flatMap((faction) => faction.units).find((unit) => unit.name === name)!

test('the hash of an upgrade’s former name is the one that the game data stores for it', () => {
  // The data keeps only hashes of former names, so a nameHash that gave other results would no
  // longer recognise them. Note the double space and the trailing one in the input.
  expect(nameHash('Emperor’s  Champion ')).toBe('2f76849e')
})

test('after a data update each force holds the same units with the same picks', () => {
  const tank = withUnits(testForce(), { 'primary/Troops#0': 'Line Squad' })
  // The stored names differ from the data in case and spacing, and each kind of place that holds a
  // name is covered: model counts, choice keys, options and upgrades.
  const configured = setFillConfig(tank, 'primary', 'Troops#0', {
    modelCounts: { 'line  trooper': 9 },
    choices: { 'Line Trooper#0': { 'Lascannon Array': 2 }, '@upgrade:Nuncio#0': { Long: 1 } },
    upgrades: { Nuncio: true },
  })
  const force = deepFreeze({ ...configured, updatedAt: 'then' })
  const renamed = updated((data) => {
    const squad = unitIn(data, 'Line Squad')
    squad.models[1]!.weaponGroups![0]!.options.push({ name: 'Two Sponson Mounted lascannon arrays' })
    squad.upgrades![0] = {
      name: 'Vox',
      was: [nameHash('nuncio')],
      group: { name: 'Vox', options: [{ name: 'Long' }] },
    }
  })
  const migrated = migrateNames(renamed, force)
  expect(slotFillOf(migrated, 'primary', 'Troops#0').config).toEqual({
    modelCounts: { 'Line Trooper': 9 },
    choices: {
      'Line Trooper#0': { 'Two Sponson Mounted lascannon arrays': 2 },
      '@upgrade:Vox#0': { Long: 1 },
    },
    upgrades: { Vox: true },
  })
  expect(migrated.updatedAt).toBe('then')
  // A second run finds nothing to do and must return the very same object, so that an unchanged
  // force can be told by reference.
  expect(migrateNames(renamed, migrated)).toBe(migrated)

  // The number after # is the position of the weapon group. The option now sits in the second
  // group, so the pick has to move from Line Trooper#0 to Line Trooper#1.
  const split = updated((data) => {
    const trooper = unitIn(data, 'Line Squad').models.find(({ name }) => name === 'Line Trooper')
    const [lascannons] = trooper!.weaponGroups!
    trooper!.weaponGroups = [
      { ...lascannons!, gateUnresolved: true },
      { name: 'Heavy', options: [{ name: 'Two Sponson Mounted lascannon arrays' }] },
    ]
  })
  expect(slotFillOf(migrateNames(split, migrated), 'primary', 'Troops#0').config?.choices).toMatchObject({
    'Line Trooper#1': { 'Two Sponson Mounted lascannon arrays': 2 },
  })

  const moved = updated((data) => {
    data.forceSystem!.detachments[0]!.slots[3]!.role = 'Troops - Squads Only'
  })
  const rescued = rescueSlots(moved, force)
  // Only the slot key changes. The fill keeps the role Troops, because the added words limit the
  // slot without being part of its role.
  expect(detachmentIn(rescued, 'primary').fills).toEqual([
    { ...slotFillOf(force, 'primary', 'Troops#0'), slotKey: 'Troops - Squads Only#0' },
  ])
  expect(rescued.updatedAt).toBe('then')
  expect(rescueSlots(moved, rescued)).toBe(rescued)
})

test('a force with units, slots and detachments that the data lacks can still be used', () => {
  // Names such as constructor, __proto__ and toString exist on every ordinary object, so a
  // careless lookup by key would find something instead of undefined.
  const lost = {
    slotKey: 'constructor',
    role: 'Command',
    prime: true,
    factionId: 'nobody',
    unitId: '__proto__',
  }
  const stray = { ...lost, slotKey: 'toString', factionId: 'space-wolves', advantage: 'constructor' }
  const gone = { key: 'gone-1', defId: 'gone', fills: [lost, stray], legion: 'nowhere', linkedTo: 'nobody' }
  const base = testForce({ legion: 'nowhere', oaths: ['valueOf'], subFaction: 'x' })
  // Covers three cases: a known detachment with unknown units, an empty one, and one whose
  // definition the data lacks.
  const force = deepFreeze({
    ...base,
    detachments: [{ ...base.detachments[0]!, fills: [lost, stray] }, base.detachments[1]!, gone],
  })
  for (const detachment of force.detachments) {
    const { key } = detachment
    expect(detOaths(TEST_PACK, force, detachment).oaths).toEqual([])
    expect(slotCandidates(TEST_PACK, force, key, 'constructor')).toEqual([])
    expect(warlordDetachmentShown(TEST_PACK, force, detachment)).toBe(key !== 'warlord')
    expect(duplicateFill(TEST_PACK, force, key, 'constructor').error).toBe(
      'That unit is no longer in this force.',
    )
    expect(detListOf(force, detachment)).toBe('nowhere')
    expect(detSlots(TEST_PACK, force, detachment).length > 0).toBe(key !== 'gone-1')
    // The results of these three calls are ignored: they only have to cope with unknown keys
    // without throwing or writing to the frozen force.
    clearSlot(force, key, 'constructor')
    setDetSubFaction(force, key, 'x')
    setDetOaths(force, key, ['x'])
  }
  expect(allowance(TEST_PACK, force).commandCredits).toBe(2)
  expect(detachmentChoices(TEST_PACK, force).length).toBeGreaterThan(0)
  expect(unlockedNames(TEST_PACK, force).size).toBe(0)
  expect(warlordDefsFor(TEST_PACK, force)).toHaveLength(1)
  expect(armyHasUnit(TEST_PACK, force, undefined, 'x')).toBe(false)
  expect(migrateNames(TEST_PACK, force)).toBe(force)
  expect(rescueSlots(TEST_PACK, force)).toBe(force)
  expect(setHH3PointsLimit(force, force.pointsLimit)).toBe(force)
  expect(removeDetachment(force, 'gone-1').detachments).toHaveLength(2)
  // Filling is the exception and must throw. The missing definition is noticed before the slot and
  // unit are looked up, so the other arguments don't matter.
  expect(() => fillSlot(TEST_PACK, force, 'gone-1', 'x', 'a', 'b')).toThrow('no def for gone-1')
  const bare: HH3Data = { id: 'hh3', factions: [] }
  expect(detachmentChoices(bare, force)).toEqual([])
  expect(rescueSlots(bare, force)).toBe(force)
})

test('an oath keeps its choice only while it is sworn, and no empty fields are left behind', () => {
  let force = setOaths(testForce({ legion: 'blackshields' }), ['Old Grudge', 'On Foot'])
  force = setOathChoice(force, 'Old Grudge', 'Xenos')
  expect(setOaths(force, ['Old Grudge']).oathChoices).toEqual({ 'Old Grudge': 'Xenos' })
  // The property itself must be gone; a key left with the value undefined would also fail this
  // check.
  expect(setOaths(force, ['On Foot'])).not.toHaveProperty('oathChoices')
  expect(setOaths(force, [])).not.toHaveProperty('oaths')
  expect(oathLegionId(TEST_PACK, 'VI – Space  wolves')).toBe('space-wolves')
})

test('only a traitor force can choose the Hereticus rite', () => {
  const [, loyal] = ritePackagesFor(TEST_PACK, testForce())
  // A rite that the force can't choose is still listed, with the reason in blocked.
  expect(loyal).toMatchObject({ name: 'Legiones Hereticus Space Wolves', blocked: 'Traitor allegiance only' })
  expect(ritePackagesFor(TEST_PACK, testForce({ legion: 'mechanicum' }))).toEqual([])
})

test('a unit’s roles are listed with the detachments that have a slot for it', () => {
  const guard = unitIn(TEST_PACK, 'Old Guard')
  // No force is involved: the answer comes from the detachment definitions, and the names follow
  // their order.
  expect(fieldedIn(TEST_PACK, guard, 'space-wolves')).toEqual([
    { role: 'Elites', detachments: ['Warlord Detachment', 'Armoured Fist', 'Dark Brotherhood'] },
  ])
})

test('a detachment is only offered to an army whose list has units for it', () => {
  const fillable = (legion: string) =>
    TEST_PACK.forceSystem!.detachments!.filter((def) => canBeFilled(TEST_PACK, testForce({ legion }), def))
  const names = (legion: string) => fillable(legion).map(({ name }) => name)
  expect(names('space-wolves')).toContain('Armoured Fist')
  expect(names('mechanicum')).not.toContain('Armoured Fist')
  // An allied detachment is judged by whether some other list could fill it, so it is offered even
  // where the army's own list has little to field.
  expect(names('mechanicum')).toEqual(expect.arrayContaining(['Officer Cadre', 'Allied Detachment']))
})
