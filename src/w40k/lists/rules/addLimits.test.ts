/*
 * Tests what the add screen tells the player about a datasheet: whether one more copy may join,
 * why not, and where it stands in the list of offers. Small stub factions hold just the keywords
 * and rules text that each limit reads. Most cases go through `label`, which turns the answer of
 * `addLimitFor` into its text, or undefined if the unit may be added.
 */
import { expect, test } from 'vitest'
import { installEdition } from '@/w40k/data/registry'
import type { Roster, RosterUnit } from '../records'
import { addLimitFor, stillFits } from './addLimits'
import { addOrder, addSectionOrder, byAddPrice } from './addOrder'
import { agentExempt, keywordsSpell } from './allies/agents'
import { rosterRole } from './roles'
import { army, sheet, stubFaction } from './testing'

const knight = sheet('Knight', ['Titanic'])
const armiger = sheet('Squire', ['Armiger'])
const warDog = sheet('Hound', ['War Dog'])
const inquisitor = sheet('Inquisitor', ['Character', 'Inquisitor'])
const retinue = sheet('Retinue', ['Retinue', 'Infantry'])
/**
 * At 300 points, one unit fits under a cap of 500 and two don't.
 */
const deathwatch = sheet('Veterans', ['Kill Team'], { pricing: [{ models: 5, points: 300 }] })

stubFaction('imperial-knights', { units: [knight, armiger] })
stubFaction('chaos-knights', { units: [knight, warDog] })
stubFaction('imperial-agents', {
  units: [
    inquisitor,
    retinue,
    sheet(
      'Envoy',
      [],
      {},
      'It helps: for each ADEPTUS ASTARTES unit in your army you can include one RETINUE unit that does not count towards the number of RETINUE units your army can include.',
    ),
  ],
})
stubFaction('deathwatch', { units: [deathwatch] })
const squad = sheet('Squad', ['Infantry', 'Adeptus Astartes'])
const bikes = sheet('Bikes', ['Mounted'], { role: 'Mounted' })
const hero = sheet('Hero', ['Epic Hero'])
/**
 * Only this datasheet prints the exclusion. The cases below expect it to work in both directions,
 * also when Lord B is the one being added.
 */
const lordA = sheet('Lord A', [], {}, 'Your army cannot include both Lord A and Lord B.')
const lordB = sheet('Lord B')
const king = sheet('King', [], {}, 'Your army cannot include more than one King.')
/**
 * The ban below names plain "Traitor", so this suffix checks that names are compared without it.
 */
const traitor = sheet('Traitor (Codex)')
stubFaction('space-marines', {
  units: [squad, bikes, hero, lordA, lordB, king, traitor],
  detachments: [
    { name: 'Deathwatch Support' },
    { name: 'Pure', bans: { units: ['Traitor'] } },
    {
      name: 'Riders',
      rules: [
        { name: 'R', description: '', keywordGrants: [{ keyword: 'Battleline', subjects: ['Bikes'] }] },
      ],
    },
  ],
})

/**
 * Numbers the uids by position, so that several copies of one datasheet stay distinct: three
 * Squires become `imperial-knights0` to `imperial-knights2`.
 */
const allies = (factionId: string, ...names: string[]): Partial<RosterUnit>[] =>
  names.map((unitId, at) => ({ uid: `${factionId}${at}`, unitId, alliedFactionId: factionId }))
/**
 * Checks `atMax` first, so that a label without a reached limit would not pass for a refusal.
 */
const label = (list: Roster, datasheet: typeof knight, ally?: string) => {
  const { atMax, label: text } = addLimitFor(list, datasheet, ally)
  return atMax ? text : undefined
}

// A Titanic Knight needs the allied Knights to be empty, so that one Squire already blocks it,
// while small ones are counted up to three. Once a Titanic one is in, small ones are refused too.
test('a list can have one Titanic allied Knight or three small ones', () => {
  expect(label(army([]), knight, 'imperial-knights')).toBeUndefined()
  const one = army(allies('imperial-knights', 'Squire'))
  expect(label(one, knight, 'imperial-knights')).toBe('1 Titanic max')
  expect(label(one, armiger, 'imperial-knights')).toBeUndefined()
  const three = army(allies('imperial-knights', 'Squire', 'Squire', 'Squire'))
  expect(label(three, armiger, 'imperial-knights')).toBe('max 3 Armiger')
  const big = army(allies('imperial-knights', 'Knight'))
  expect(label(big, armiger, 'imperial-knights')).toBe('1 Titanic taken')
  const hounds = army(allies('chaos-knights', 'Hound', 'Hound', 'Hound'))
  expect(label(hounds, warDog, 'chaos-knights')).toBe('max 3 War Dog')
})

test('allied Agents are limited by category, and exempt ones don’t count towards the limit', () => {
  const full = army(allies('imperial-agents', 'Inquisitor', 'Inquisitor', 'Retinue', 'Retinue'))
  expect(label(full, inquisitor, 'imperial-agents')).toBe('Character max 2')
  expect(label(full, retinue, 'imperial-agents')).toBe('Retinue max 2')
  // One Adeptus Astartes unit raises the number of exempt Retinue units from 0 to 1. Of the two in
  // the list only one then counts, which is below the cap of 2, so a third may join.
  const enabled = { ...full, units: [...full.units, ...army(['Squad']).units] }
  expect([agentExempt(full, 'ret'), agentExempt(enabled, 'ret')]).toEqual([0, 1])
  expect(label(enabled, retinue, 'imperial-agents')).toBeUndefined()
})

// "ASTARTES" fails because it is only part of the keyword "Adeptus Astartes", and an empty phrase
// matches nothing rather than everything.
test('a phrase matches a unit’s keywords only if it consists of whole ones, in any order', () => {
  const spelt = ['ADEPTUS ASTARTES INFANTRY', 'INFANTRY ADEPTUS ASTARTES', 'ASTARTES', '']
  expect(spelt.map((phrase) => keywordsSpell(['Adeptus Astartes', 'Infantry'], phrase))).toEqual([
    true,
    true,
    false,
    false,
  ])
})

// Each row gives a list, the datasheet to add as the army's own, and the expected text, where
// undefined means that it may be added. The Open Play and Battleline rows repeat a refused
// situation with one change that lifts the limit.
test.each<[string, Roster, typeof knight, string | undefined]>([
  ['a fourth copy', army(['Squad', 'Squad', 'Squad']), squad, 'max 3'],
  ['a second Epic Hero', army(['Hero']), hero, 'max 1'],
  ['a second copy of a unit whose datasheet allows only one', army(['King']), king, 'max 1'],
  ['a second Epic Hero in Open Play', army(['Hero'], { openPlay: true }), hero, undefined],
  [
    'any unit in a Combat Patrol',
    army([], { gameType: 'combat-patrol' }),
    squad,
    'A Combat Patrol keeps the units in its box.',
  ],
  ['a unit that the detachment bans', army([], { detachmentNames: ['Pure'] }), traitor, 'not with Pure'],
  ['a unit whose own datasheet excludes it', army(['Lord B']), lordA, 'not with Lord B'],
  ['a unit that another datasheet excludes', army(['Lord A']), lordB, 'not with Lord A'],
  [
    'a unit that the detachment makes Battleline',
    army(['Bikes', 'Bikes', 'Bikes'], { detachmentNames: ['Riders'] }),
    bikes,
    undefined,
  ],
  ['a second copy in King of the Colosseum', army(['Squad'], { gameType: 'kotc' }), squad, 'max 1'],
])('the add screen shows whether a unit can join the list: %s', (_, list, datasheet, text) => {
  expect(label(list, datasheet)).toBe(text)
})

// The list already holds 300 points of these allies, and another 300 would make 600, above the cap
// of 500.
test('a detachment’s allies share one points cap', () => {
  const list = army(allies('deathwatch', 'Veterans'), { detachmentNames: ['Deathwatch Support'] })
  expect(label(list, deathwatch, 'deathwatch')).toBe('Deathwatch Allies max 500 pts')
})

test('a small 10th-edition list can have only one Titanic Character', () => {
  const titan = sheet('Titan', ['Titanic', 'Character'])
  const faction = { id: 'f', name: 'F', edition: '10e' as const, hasDatasheets: true, units: [titan] }
  installEdition({ id: '10e', label: '', source: '', factions: [faction] })
  // The limit depends on the battle size: the same Titan is refused at 1000 points and accepted at
  // 2000. The second check uses a new record, as counts are remembered by record.
  const list = army(['Titan'], { edition: '10e', factionId: 'f', pointsLimit: 1000 })
  expect(label(list, titan)).toBe('Titanic Character max 1')
  expect(label({ ...list, pointsLimit: 2000 }, titan)).toBeUndefined()
})

test('a unit that costs more than the points left no longer fits', () => {
  // Veterans cost 300 points, more than the whole limit of 200, so they fail on price although no
  // copy limit stands in their way.
  const fits = stillFits(army(['Squad'], { pointsLimit: 200 }))
  expect([fits(bikes), fits(deathwatch, 'deathwatch')]).toEqual([true, false])
})

test('in King of the Colosseum, units that the format doesn’t allow are listed last', () => {
  const list = army([], { gameType: 'kotc' })
  const limitOf = (item: typeof knight) => addLimitFor(list, item)
  expect(addOrder(list, [hero, squad], limitOf)).toEqual([squad, hero])
  expect(addOrder(army(), [hero, squad], limitOf)).toEqual([hero, squad])
  // Only a section whose datasheets are all barred moves to the end. The mixed one keeps its place
  // and its inner order, and the empty one isn't treated as barred.
  const sections = [[hero], [], [squad, hero]]
  expect(addSectionOrder(list, sections, { itemsOf: (section) => section, limitOf })).toEqual([
    [],
    [squad, hero],
    [hero],
  ])
  // Bikes and Squad set no price of their own, so the name decides between them. Veterans come
  // last at 300 points.
  expect(byAddPrice(army(), [deathwatch, squad, bikes], (datasheet) => ({ datasheet }))).toEqual([
    bikes,
    squad,
    deathwatch,
  ])
})

// The Riders detachment grants Battleline to Bikes, which replaces their printed role. An allied
// unit stays under Allied whatever the detachment.
test('a list shows a unit under the role its detachment gives it', () => {
  const list = army(['Bikes', { uid: 'Squire', alliedFactionId: 'imperial-knights' }])
  const roles = (more: object) => list.units.map((unit) => rosterRole({ ...list, ...more }, unit))
  expect(roles({})).toEqual(['Mounted', 'Allied'])
  expect(roles({ detachmentNames: ['Riders'] })).toEqual(['Battleline', 'Allied'])
})
