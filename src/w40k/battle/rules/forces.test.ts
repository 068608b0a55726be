/*
 * Checks how lists become the forces that the battle rules read, mostly by asking those rules
 * which abilities, stratagems and phase triggers a force has. Most tests turn a list into an army,
 * build a force from it and query that force. Nothing is mocked, so the expected names depend on
 * the game data and change with it. The last test covers which opposing army a changed list
 * replaces.
 */
import { expect, test } from 'vitest'
import { army, battle, myList } from '../testing'
import { armyFromRoster, armyFromShared, buildForce, mergeForces, opponentSlotFor } from './forces'
import { activePhaseTriggers } from './rows/gathering'
import { phaseTriggers } from './rows/phaseTriggers'
import { usableAbilitiesOf, usableStratagemsOf } from './rows/usableRules'

test('a unit received from another phone is kept even if it has no datasheet', () => {
  // 'Constructor' becomes a key that plain JavaScript objects inherit, so a careless lookup by
  // name would find a function instead of nothing. 'boyz' shows that a real unit beside it still
  // gets its keywords.
  const force = buildForce(armyFromShared(army('orks', [{ name: 'Constructor' }, { name: 'boyz' }])))!
  expect(force.units.map(({ uid, keywords }) => [uid, keywords.includes('Infantry')])).toEqual([
    ['opp-0', false],
    ['opp-1', true],
  ])
  expect(usableAbilitiesOf(force).filter(({ row }) => row.unit === 'Constructor')).toEqual([])
  expect(phaseTriggers('11e', 'constructor')).toBeUndefined()
})

test('if both armies of a doubles team have the same detachment, its stratagems are listed only once', () => {
  const mine = armyFromRoster({ ...myList('necrons', []), detachmentNames: ['Awakened Dynasty'] }, 'You')
  const { detachments, detachmentStratagems, armies } = mergeForces([mine, mine], 'unified')
  expect(detachments).toEqual(['Awakened Dynasty'])
  // Compared with the count of a single army, so the test holds however many stratagems the
  // detachment has.
  expect(detachmentStratagems).toHaveLength(armies[0]!.detachmentStratagems.length)
})

test('an ally brings the rules of its own faction', () => {
  const force = buildForce(
    armyFromRoster(
      myList('space-marines', [
        { name: 'Culexus Assassin', unitId: 'culexus-assassin', alliedFactionId: 'imperial-agents' },
      ]),
    ),
  )!
  expect(force.units[0]?.keywords).toContain('Imperial Agents')
  expect(usableAbilitiesOf(force).map(({ row }) => row.unit)).toContain('Culexus Assassin')
})

test('a stratagem that needs a legion unit besides daemons can’t be used with daemons alone', () => {
  // Tells whether each need of the stratagem is met by at least one unit. It gives undefined if
  // the stratagem isn't listed at all, so an expected false also proves that it is listed.
  const slaughterFor = (...names: string[]) => {
    const units = names.map((name) => ({ name, unitId: name.toLowerCase().replace(' ', '-') }))
    const roster = { ...myList('emperors-children', units), detachmentNames: ['Carnival of Excess'] }
    const rules = usableStratagemsOf(buildForce(armyFromRoster(roster))!)
    return rules.find(({ row }) => row.name === 'Ecstatic Slaughter')?.needs.every((units) => units.length)
  }
  expect([slaughterFor('Fiends', 'Noise Marines'), slaughterFor('Fiends', 'Seekers')]).toEqual([true, false])
})

test('a character that the player has built keeps its abilities in battle', () => {
  const unitId = 'crucible:champion-of-the-chapter:rites-of-battle:Boom'
  const force = buildForce(armyFromRoster(myList('space-marines', [{ name: 'Boom', unitId }])))!
  const rows = activePhaseTriggers(force, 'shooting')
  expect(rows.flatMap(({ unit, name }) => (unit === 'Boom' ? name : []))).toEqual([
    'Exemplar Warrior',
    'Rites of Battle',
  ])
})

test.each([
  ['world-eaters', 'angron', 'Reborn in Blood'],
  ['emperors-children', 'fulgrim', 'Daemonic Poisons'],
])('%s: %s still has a rule that applies after its death', (faction, primarch, rule) => {
  const force = buildForce(armyFromRoster(myList(faction, [{ name: primarch, unitId: primarch }])))!
  // The primarch is passed as destroyed, and only rows from units are compared, so rules of the
  // army or detachment don't affect the result.
  const rows = activePhaseTriggers(force, 'command', { midRound: true, destroyed: [primarch] })
  expect(rows.flatMap(({ source, name }) => (source === 'unit' ? name : []))).toEqual([rule])
})

test('a "Damaged" profile is not listed as a rule, but a rule with a similar name is', () => {
  const units = ['tesseract-vault', 'canoptek-acanthrites'].map((unitId) => ({ name: unitId, unitId }))
  const force = buildForce(armyFromRoster(myList('necrons', units)))!
  const names = activePhaseTriggers(force, 'shooting').map(({ name }) => name)
  // Both units are in the force, so a filter that dropped every name beginning with "Damaged"
  // would fail here.
  expect(names.filter((name) => name.startsWith('Damaged'))).toEqual(['Damaged Armour'])
})

const armyCalled = (name: string, listId?: string) => ({ ...army('orks', []), name, listId })

// The third case has an empty id, which is ignored, so the name 'Two' decides. In the last one
// `replaces` is a string and not a record, so the first slot is used although 'b' is the partner's
// id.
test.each([
  [{ listId: 'b' }, 'opponentPartnerArmy'],
  [{ listId: 'a' }, 'opponentArmy'],
  [{ listId: '', name: 'Two' }, 'opponentPartnerArmy'],
  ['b', 'opponentArmy'],
])(
  'a changed list replaces the opposing army with its old id or name, or else the first one: %j',
  (replaces, slot) => {
    const doubles = battle({
      doubles: true,
      opponentArmy: armyCalled('One', 'a'),
      opponentPartnerArmy: armyCalled('Two', 'b'),
    })
    expect(opponentSlotFor(doubles, replaces)).toBe(slot)
    // With doubles off, the first slot is the answer in all these cases, even though a partner
    // army is still stored.
    expect(opponentSlotFor({ ...doubles, doubles: undefined } as typeof doubles, replaces)).toBe(
      'opponentArmy',
    )
  },
)
