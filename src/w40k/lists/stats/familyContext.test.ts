import { expect, test } from 'vitest'
import { model, unit } from '@/w40k/data/testing'
import { army, sheet, stubFaction } from '@/w40k/lists/rules/testing'
import { attachedUnitBonuses, attachmentFamily } from './attachedUnitBonuses'
import { familyContextFor } from './familyContext'

const LEADS = { attachTo: ['Squad', 'Captain'] }
const CREST = 'While the bearer leads a unit, models in that unit have a 5+ invulnerable save.'
stubFaction('space-marines', {
  units: [
    sheet('Squad', ['Infantry']),
    sheet(
      'Captain',
      ['Character'],
      LEADS,
      'While this model is leading a unit, add 1 to the Toughness characteristic of bodyguard models in that unit.',
    ),
    sheet(
      'Aide',
      ['Character'],
      LEADS,
      'While this model is leading a unit, add 2" to the Move characteristic of models in that unit.',
    ),
    sheet(
      'Champion',
      ['Character'],
      LEADS,
      'The other CHARACTER models of a unit that this model is attached to have Feel No Pain 4+.',
    ),
    sheet('Lord', ['Character'], {
      ...LEADS,
      abilities: [{ name: 'Crest', description: CREST, wargearConditional: true }],
      composition: unit([model('Lord', [], { fixedAbilities: [{ name: 'Crest', text: CREST }] })], {
        singleModel: true,
      }),
    }),
  ],
})

const chain = army([
  'Squad',
  { uid: 'Captain', attachedToUid: 'Squad', enhancementName: 'Relic', enhancementDetachment: 'Strike Force' },
  { uid: 'Aide', attachedToUid: 'Captain', upgradeName: 'Banner' },
])
const contextOf = (uid: string, roster = chain) =>
  familyContextFor(roster, roster.units.find((unit) => unit.uid === uid)!)

test('a unit gets no bonuses if nothing is attached to it and its own abilities give it none', () => {
  expect(contextOf('Squad', army(['Squad', 'Captain']))).toBeUndefined()
})

test('units attached in a chain count as one attached unit', () => {
  const squad = contextOf('Squad')
  expect(squad?.units?.map(({ name }) => name)).toEqual(['Captain', 'Aide'])
  expect(squad?.enhancements).toEqual(['Relic'])
  expect(squad?.enhancementFrom?.get('Relic')).toBe('Strike Force')
  expect(squad?.upgrades).toEqual(['Banner'])
  expect(squad?.conferred?.map(({ statDelta }) => statDelta)).toEqual([{ T: 1 }, { M: 2 }])
  const captain = contextOf('Captain')
  expect(captain?.units?.map(({ name }) => name)).toEqual(['Aide', 'Squad'])
  // The Captain's bonus for bodyguard models doesn't apply to the Captain.
  expect(captain?.conferred?.map(({ statDelta }) => statDelta)).toEqual([{ M: 2 }])
})

test('a champion gives a save to the other Characters in the unit, but not to himself or the squad', () => {
  const guarded = army([
    'Squad',
    { uid: 'Captain', attachedToUid: 'Squad' },
    { uid: 'Champion', attachedToUid: 'Squad' },
  ])
  const members = attachmentFamily(guarded, guarded.units[0]!)!
  const saved = attachedUnitBonuses(guarded, members).inputs.map(({ saves }) =>
    saves.map(({ value }) => value),
  )
  expect(members.map(({ unit }, at) => [unit.name, ...(saved[at] ?? [])])).toEqual([
    ['Captain', 4],
    ['Champion'],
    ['Squad'],
  ])
})

test('wargear that a leader always carries gives his unit its effects', () => {
  const led = army(['Squad', { uid: 'Lord', attachedToUid: 'Squad' }])
  const { inputs } = attachedUnitBonuses(led, attachmentFamily(led, led.units[0]!)!)
  expect(inputs.map(({ saves }) => saves.map(({ value }) => value))).toEqual([[5], [5]])
})
