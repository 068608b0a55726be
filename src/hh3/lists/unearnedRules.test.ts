/*
 * Checks which conditional rules are reported as still within a unit's reach. One made-up Captain
 * carries six, each with a different condition, and sits in the primary detachment of a test
 * force. The same seat is tried with and without a pick, and names are compared in the order in
 * which the Captain lists them.
 */
import { expect, test } from 'vitest'
import type { HH3RuleWhen, HH3Unit } from '../data/records'
import { detachmentIn, testForce } from '../testing/forces'
import { TEST_PACK } from '../testing/pack'
import { group, model, unit } from '../testing/records'
import type { HH3FillConfig } from './records'
import { unearnedRules } from './unearnedRules'

const brought = (...whens: [name: string, when: HH3RuleWhen][]) =>
  whens.map(([name, when]) => ({ name, when, description: `What ${name} does.` }))

const CAPTAIN: HH3Unit = {
  ...unit('Captain', 'Command'),
  models: [
    model('Captain', {
      weaponGroups: [
        group('Mount', ['Wolf', { name: 'Raven', legionGate: ['raven-guard'] }, 'Horse'], { max: 1 }),
      ],
    }),
  ],
  conditionalRules: brought(
    ['Swift', { option: 'Wolf' }],
    ['Steady', { option: 'Horse' }],
    ['Winged', { option: 'Raven' }],
    ['Grim', { oath: 'Old Grudge' }],
    ['Cunning', { advantage: 'Pack Thegn' }],
    ['Led', { armyUnit: 'Wolf Lord' }],
  ),
}

test.each<[string, HH3FillConfig | undefined, string[]]>([
  ['those that its options and its army could bring', undefined, ['Swift', 'Steady', 'Cunning', 'Led']],
  [
    'without those that another pick rules out',
    { choices: { 'Captain#0': { Wolf: 1 } } },
    ['Cunning', 'Led'],
  ],
])('the rules that a unit could still gain are listed: %s', (_, config, names) => {
  const force = testForce()
  const fill = {
    slotKey: 'Command#0',
    role: 'Command',
    prime: false,
    factionId: 'space-wolves',
    unitId: 'captain',
    config,
  }
  const seat = { data: TEST_PACK, force, detachment: detachmentIn(force, 'primary'), fill, unit: CAPTAIN }
  // With Wolf picked, Swift is already in effect and no longer something to gain. Steady goes for
  // another reason: the mount group allows one pick, so Horse has no room left.
  const rules = config ? [{ name: 'Swift' }] : []
  expect(unearnedRules(seat, rules).map(({ name }) => name)).toEqual(names)
})
