/*
 * Checks how a unit in a list is split into rows of characteristics, and how models are matched to
 * profiles and to the Enhancement. Most tests vary one small datasheet, a squad of three Guards
 * with an optional Shield and Field, in an army whose detachment offers the Boots Enhancement.
 * That faction is stubbed once for the whole file, before the tests run. `blocks` cuts each row
 * down to the compared fields, and the last test reads a real datasheet from the registry.
 */
import { expect, test } from 'vitest'
import type { Datasheet, ModelProfile } from '@/w40k/data/records'
import { getUnit } from '@/w40k/data/registry'
import { group, model, option, unit } from '@/w40k/data/testing'
import type { RosterUnit } from '@/w40k/lists/records'
import { army, sheet, stubFaction } from '@/w40k/lists/rules/testing'
import { enhancementBearer, statlineOf } from './bearer'
import { unitStatBlocks } from './statBlocks'

const line = (label: string, more: Partial<ModelProfile> = {}): ModelProfile => ({
  label,
  M: '6"',
  T: '4',
  Sv: '3+',
  W: '2',
  Ld: '6+',
  OC: '1',
  base: '',
  ...more,
})

/**
 * The option carries no weapon. It adds one wound, and its `statLabel` is the name that the row of
 * such models should take.
 */
const shields = group('Shield', [option('Shield', { weapons: [], addWounds: 1, statLabel: 'Shielded' })], {
  kind: 'optional',
})
const field = group(
  'Field',
  [option('Field', { weapons: [], text: 'The bearer has a 4+ invulnerable save.' })],
  {
    kind: 'optional',
  },
)
/**
 * The only model type fills the unit and the only price is for three models, so the unit has three
 * Guards unless a test overrides this.
 */
const guard = (more: Partial<Datasheet> = {}) =>
  sheet('Guard', [], {
    statlines: [line('Guard')],
    composition: unit([model('Guard', [shields, field], { fill: true })]),
    pricing: [{ models: 3, points: 100 }],
    ...more,
  })

stubFaction('space-marines', {
  units: [guard()],
  detachments: [{ name: 'D', enhancements: [{ name: 'Boots', statMods: [{ statDelta: { M: 2 } }] }] }],
})

/** The rows of characteristics of a unit in a list, with only the fields that the tests compare. */
function blocks(data: Datasheet, fields: Partial<RosterUnit>) {
  const roster = army([{ uid: data.name, ...fields }], { detachmentNames: ['D'] })
  // Fields that a row lacks become undefined here. `toEqual` ignores those, so an expected row may
  // omit them, yet it still fails if a label, bearer mark or save appears unasked.
  return unitStatBlocks({ data, roster, rosterUnit: roster.units[0] }).map(
    ({ label, count, stats: { M, W }, bearer, notes, inv }) => ({ label, count, M, W, bearer, notes, inv }),
  )
}
/**
 * Always three Guards; `Guard` says how many of them take each option.
 */
const picks = (Guard: Record<string, number>) => ({ comp: { counts: { Guard: 3 }, weapons: { Guard } } })
const plain = { M: '6"', W: '2', notes: [] }

test('a datasheet outside a list shows its printed profiles', () => {
  const two = guard({ statlines: [line('Guard'), line('Captain')] })
  expect(unitStatBlocks({ data: two })).toMatchObject([
    { label: 'Guard', count: 0 },
    { label: 'Captain', count: 0 },
  ])
  // With a single profile there is nothing to tell apart, so the row has no label.
  expect(unitStatBlocks({ data: guard() })[0]?.label).toBeUndefined()
})

test('if an Enhancement changes only its bearer, the bearer has a row of its own', () => {
  // The price is for five models, so the unit splits into the bearer, with 6" + 2" = 8", and four
  // others with the printed values.
  expect(blocks(guard({ pricing: [{ models: 5, points: 9 }] }), { enhancementName: 'Boots' })).toEqual([
    { ...plain, count: 1, M: '8"', bearer: true, notes: ['Boots'] },
    { ...plain, count: 4 },
  ])
})

test('wargear that adds wounds is given to the other models before the bearer of the Enhancement', () => {
  // The two Shields go to the two models that aren't the bearer, who keeps 2 wounds. Each part
  // then has equal wounds throughout, so the bearer's row needs no label.
  expect(blocks(guard(), { ...picks({ Shield: 2 }), enhancementName: 'Boots' })).toEqual([
    { ...plain, count: 1, M: '8"', bearer: true, notes: ['Boots'] },
    { ...plain, label: 'Shielded', count: 2, W: '3' },
  ])
  // Without a bearer the three models fall into 2 with 3 wounds and 1 with 2 wounds. That split is
  // why the plain row is now labelled "Guard".
  expect(blocks(guard(), picks({ Shield: 2 }))).toEqual([
    { ...plain, label: 'Shielded', count: 2, W: '3' },
    { ...plain, label: 'Guard', count: 1 },
  ])
})

test('a save from wargear shows when every model of the row carries it', () => {
  expect(blocks(guard(), picks({ Field: 3 }))).toEqual([{ ...plain, count: 3, inv: '4+' }])
  // Two Fields among three models don't split the row; it only loses the save.
  expect(blocks(guard(), picks({ Field: 2 }))).toEqual([{ ...plain, count: 3 }])
})

test('a model type is matched to its profile by name', () => {
  const squad = guard({ statlines: [line('Heavy'), line('Heavy Guard'), line('Guard')] })
  const label = (name: string, data = squad) => statlineOf(data, model(name))?.label
  // The longer "Heavy Guard" wins over "Heavy" for the sergeant, and a name that matches no
  // profile gets the first one.
  expect([label('heavy guard sergeant'), label('Heavy'), label('Drone')]).toEqual([
    'Heavy Guard',
    'Heavy',
    'Heavy',
  ])
  const withDrone = guard({
    statlines: [line('Drone'), line('Guard')],
    composition: unit([model('Drone'), model('Sergeant')]),
  })
  // The Sergeant matches no profile by name, but doesn't get the first one here: "Drone" is the
  // name of another model type in the unit.
  expect(label('Sergeant', withDrone)).toBe('Guard')
})

test('the bearer of an Enhancement is the unit’s Character, otherwise the model with the most wounds', () => {
  const composition = unit([model('Guard', [], { fill: true }), model('Hero', [], { min: 1, max: 1 })])
  const squad = guard({ statlines: [line('Guard'), line('Hero', { W: '4' })], composition })
  const entry = army([{ uid: 'Guard', enhancementName: 'Boots' }]).units[0]
  // The Hero has 4 wounds against the Guard's 2. The size is that of the whole unit, not the
  // number of Heroes.
  expect(enhancementBearer(squad, entry)).toEqual({ model: 'Hero', size: 3 })
  const modelKeywords = [{ keyword: 'CHARACTER', models: ['Guard'] }]
  // The keyword decides before wounds do, so the Guard is chosen although the Hero has more.
  expect(enhancementBearer({ ...squad, modelKeywords }, entry)?.model).toBe('Guard')
})

test('the platform of a Tidewall Shieldline gives it 15 wounds, counted once', () => {
  // The non-null assertion relies on the registry having this datasheet.
  const data = getUnit('11e', 'tau-empire', 'tidewall-shieldline')!
  const comp = { counts: { [data.name]: 1 }, weapons: { [data.name]: { 'Tidewall Defence Platform': 1 } } }
  const roster = army([{ uid: 'wall', unitId: data.id, comp }], { factionId: 'tau-empire' })
  // The expected array has one element, so the test also fails if the unit is split into several
  // rows.
  expect(unitStatBlocks({ data, roster, rosterUnit: roster.units[0] })).toMatchObject([
    { stats: { W: '15' } },
  ])
})
