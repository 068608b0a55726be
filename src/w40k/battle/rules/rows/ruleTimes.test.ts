import { expect, test } from 'vitest'
import { type RuleTime, ruleTimes } from './ruleTimes'

const told = ({ phase, turn, timing, rounds, prompt }: RuleTime) =>
  [phase, turn, timing, rounds?.join('+'), prompt].filter(Boolean).join(' ')

test.each([
  ['At the start of your Command phase, pick one enemy unit.', 'command your start choice'],
  ['Your models are brave until your next Command phase begins.', ''],
  ["It is shaken until the end of your opponent's Shooting phase.", ''],
  ['In your Shooting phase or the Fight phase, it can attack again.', 'shooting your, fight either'],
  ["In your opponent's Battle-shock step, enemy units must take a test.", 'command opponent reminder'],
  [
    'At the start of the first and third battle rounds, choose one of the following.',
    'round-start either 1+3 choice',
  ],
  ["At the end of your opponent's turn, it can leave the battlefield.", 'end opponent reminder'],
  ["Shoot in your opponent's Movement phase, as in your own Shooting phase.", 'movement opponent'],
  ['The Heroic Intervention Stratagem costs 0CP for this unit.', 'charge opponent'],
  ['When this unit is picked to shoot or fight, it can re-roll one dice.', 'shooting your, fight either'],
  [
    'When an enemy unit within 6" of this model is picked to shoot, its targets have cover.',
    'shooting opponent',
  ],
  ['Once per battle, when its unit is picked as a target, it can duck.', 'shooting opponent, fight either'],
  ['Pick one enemy unit whenever this unit ends a Charge move.', 'charge your'],
  [
    'Once per turn, when an enemy unit ends a Normal, Advance or Charge move within 9", it can fall back.',
    'movement opponent, charge opponent',
  ],
  ['Once per battle, the Rapid Ingress Stratagem costs you 0CP.', 'movement opponent'],
  ['Once per phase, you can use Smokescreen on this unit for 1CP less.', 'shooting opponent'],
  ['When an enemy unit within Engagement Range of this unit Falls Back, roll a D6.', 'movement opponent'],
  ['Once this unit has fought, it heals D3 wounds.', 'fight either'],
  [
    'Once this model has shot in your Shooting phase, or fought, pick one enemy unit.',
    'shooting your, fight either',
  ],
  ['You gain 1CP whenever this model destroys an enemy unit.', 'shooting your, fight either'],
  ['When an enemy unit picks this unit as a target, it can hide.', 'shooting opponent, fight either'],
  ['When this unit or an enemy unit ends a move, it explodes.', 'movement either, charge either'],
  [
    'Once per battle, when an enemy unit ends a move within 8", roll a D6.',
    'movement opponent, charge opponent',
  ],
  ['When its unit destroys an enemy unit with a melee attack, roll a D6.', 'fight either'],
  ['Once per battle, that unit can re-roll a Battle-shock test.', 'command your reminder'],
  ['In the Reinforcements step of your Movement phase, one model returns.', 'movement your'],
  // Only one of the options will be in force.
  [
    'In your Command phase, choose one of the following.\nFury: In the Fight phase, re-roll.',
    'command your choice',
  ],
])('when a rule acts: %s', (text, times) => {
  expect(ruleTimes(text).map(told).join(', ')).toBe(times)
})

test('what can be used in every phase opens none with a pop-up', () => {
  const times = ruleTimes('At the start of any phase, you can pick one unit.')
  expect(times.map(told)).toEqual(
    ['command', 'movement', 'shooting', 'charge', 'fight'].map((phase) => `${phase} either start`),
  )
})
