/*
 * Checks how the bracketed placeholders among a unit's printed rules give way to actual traits,
 * both for a unit seated in a force and for one looked up on its own. Force cases build an army,
 * put a unit in a slot and pass the resulting seat to `rulesWithForceTraits`; the others give
 * `rulesWithListTraits` a unit and at most an army list. A placeholder that nothing settles is
 * expected to stay as printed.
 */
import { expect, test } from 'vitest'
import { testForce, withUnits } from '../testing/forces'
import { TEST_PACK } from '../testing/pack'
import { addDetachment } from './detachments'
import { unitOfFill } from './force'
import { setSubFaction } from './muster'
import { rulesWithForceTraits, rulesWithListTraits } from './openTraits'
import type { HH3Roster } from './records'

const PRINTED = ['[Legiones Astartes]', '[Allegiance]', '[Company]', '[Mechanicum]', 'Reductor'].map(
  (name) => ({ name, kind: 'trait' }),
)

/**
 * Reads the first detachment that has a fill, so `army` must have none filled ahead of the one in
 * `place`.
 */
const shownIn = (army: HH3Roster, place: string, name: string) => {
  const force = withUnits(army, { [place]: name })
  const detachment = force.detachments.find(({ fills }) => fills.length)!
  const [fill] = detachment.fills
  const seat = { data: TEST_PACK, force, detachment, fill: fill!, unit: unitOfFill(TEST_PACK, fill!)! }
  return rulesWithForceTraits(seat, PRINTED).map((rule) => rule.name)
}

test('traits that a datasheet leaves open in brackets are filled in by its force, each once', () => {
  const wolves = testForce()
  // Five printed traits become four: "[Mechanicum]" resolves to the "Reductor" printed beside it,
  // and the two equal traits merge. "[Company]" stays because no sub-faction is chosen yet.
  expect(shownIn(wolves, 'primary/Command#0', 'Wolf Captain')).toEqual([
    'Space Wolves',
    'Loyalist',
    '[Company]',
    'Reductor',
  ])
  const sworn = setSubFaction(wolves, 'Great Company')
  expect(shownIn(sworn, 'primary/Command#0', 'Wolf Captain')).toContain('Great Company')
})

test.each([
  ['Fenris Walker', 'Space Wolves'],
  ['Great Tank', '[Legiones Astartes]'],
])('a unit hired by another army keeps its own Legion: %s, %s', (name, legion) => {
  const hiring = addDetachment(TEST_PACK, testForce({ legion: 'mechanicum' }), 'lord-of-war')
  expect(shownIn(hiring, 'lord-of-war-1/Lord of War#0', name)).toContain(legion)
})

test('a detachment that chooses its own provenance also has the one that its army has chosen', () => {
  const detachments = TEST_PACK.forceSystem!.detachments.map((def) =>
    def.id === 'gun-line' ? { ...def, subFactionsOf: 'blackshields' } : def,
  )
  // The list must be among the factions, since the Legion's name is looked up there.
  const data = { ...TEST_PACK, forceSystem: { ...TEST_PACK.forceSystem!, detachments } }
  const force = setSubFaction(testForce(), 'Great Company')
  // The detachment's own choice now belongs to another system, so "Great Company" has to come from
  // the force-wide choice, which is looked up separately.
  const detachment = { key: 'gun-line-1', defId: 'gun-line', fills: [] }
  const unit = TEST_PACK.factions[0]!.units[0]!
  const fill = { slotKey: 'Support#0', role: 'Support', prime: false, factionId: 'space-wolves', unitId: '' }
  expect(rulesWithForceTraits({ data, force, detachment, fill, unit }, PRINTED)).toContainEqual({
    name: 'Great Company',
    kind: 'trait',
  })
})

test('all Thousand Sons except vehicles are Psykers', () => {
  const sons = { id: 'thousand-sons', name: 'Thousand Sons', units: [] }
  const data = { ...TEST_PACK, factions: [...TEST_PACK.factions, sons] }
  const traitsOf = (name: string) => {
    const unit = TEST_PACK.factions[0]!.units.find((each) => each.name === name)!
    return rulesWithListTraits(data, { ...unit, rules: PRINTED.slice(0, 1) }, sons.id).map(
      (rule) => rule.name,
    )
  }
  expect(traitsOf('Centurion')).toEqual(['Thousand Sons', 'Psyker'])
  expect(traitsOf('Predator Squadron')).toEqual(['Thousand Sons'])
})

test('the unit’s own trait replaces the placeholder "[Skitarii]"', () => {
  const rules = [
    { name: '[Skitarii]', kind: 'trait' },
    { name: 'Acquisitor', kind: 'special' },
  ]
  const unit = { ...TEST_PACK.factions[0]!.units[0]!, rules }
  // Only the name is replaced, so the placeholder's kind "trait" remains. The special rule
  // "Acquisitor" isn't merged with it, because duplicates must match in kind and name; hence the
  // check of the first entry alone.
  expect(rulesWithListTraits(TEST_PACK, unit, 'skitarii-conclaves')[0]).toEqual({
    name: 'Acquisitor',
    kind: 'trait',
  })
})

test('outside a force, a datasheet keeps placeholders such as "[Allegiance]", unless the unit or its army list settles them', () => {
  const units = TEST_PACK.factions.flatMap((faction) => faction.units)
  const browsed = (name: string, list?: string) => {
    const unit = { ...units.find((each) => each.name === name)!, rules: PRINTED.slice(0, 2) }
    return rulesWithListTraits(TEST_PACK, unit, list).map((rule) => rule.name)
  }
  // Without a list there is no Legion to name, and both allegiances remain possible.
  expect(browsed('Centurion')).toEqual(['[Legiones Astartes]', '[Allegiance]'])
  expect(browsed('Captain Varro', 'space-wolves')).toEqual(['Space Wolves', 'Loyalist'])
})
