/*
 * Checks how the wording of a rule is turned into the phases in which a player should be told
 * about it. Every test passes English text through `ruleTimes`, flattens the entries with `told`
 * and compares the strings exactly, so a wrong turn, round, prompt or order fails too. Where a
 * sentence only names a stratagem, the result also depends on the stratagem list passed as the
 * second argument, or on the core stratagems if there is none. Changes to that data can therefore
 * change results here without any change to the patterns.
 */
import { expect, test } from 'vitest'
import { CORE_STRATAGEMS_10E } from '@/w40k/data/coreStratagems10e'
import { getFactionData } from '@/w40k/data/registry'
import { type RuleTime, ruleTimes } from './ruleTimes'

/**
 * Absent fields drop out and rounds are joined with "+", so phase "round-start", turn "either",
 * rounds [1, 3] and prompt "choice" become "round-start either 1+3 choice". `fromPoints` and
 * `closesRound` are left out, so these tests don't notice a change in them.
 */
const told = ({ phase, turn, timing, rounds, prompt }: RuleTime) =>
  [phase, turn, timing, rounds?.join('+'), prompt].filter(Boolean).join(' ')

// An empty string means that the rule is never due: "until the end of your opponent's Shooting
// phase" does match a named phase, but its leading "until" makes the parser skip it. "From the
// fourth battle round on" keeps the rounds from index 3 of [1, 2, 3, 4, 5], which gives "4+5".
// Several rows guard the order of the event patterns, of which only the first match counts: "this
// unit or an enemy unit ends a move" also matches the pattern for "enemy unit ends a move", so it
// would lose your own turn if that one came first.
test.each([
  ['At the start of your Command phase, pick one enemy unit.', 'command your start choice'],
  ["At the start of each player's turn you receive a dice.", 'command either start reminder'],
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
  ['Once per battle, the Rapid Ingress Stratagem costs you 0CP.', 'movement opponent 2+3+4+5'],
  ['Once per phase, you can use Smokescreen on this unit for 1CP less.', 'shooting opponent'],
  ['If you do this, you cannot use the Explosives Stratagem on this unit in that turn.', ''],
  ['When an enemy unit within Engagement Range of this unit Falls Back, roll a D6.', 'movement opponent'],
  ['Once this unit has fought, it heals D3 wounds.', 'fight either'],
  ['This unit heals D3 wounds in your Command phase.', 'command your reminder'],
  [
    'Once this model has shot in your Shooting phase, or fought, pick one enemy unit.',
    'shooting your, fight either',
  ],
  [
    'After this unit has shot in your Shooting phase, or has fought, pick one enemy unit.',
    'shooting your, fight either',
  ],
  ['You gain 1CP whenever this model destroys an enemy unit.', 'shooting your, fight either'],
  ['When an enemy unit picks this unit as a target, it can hide.', 'shooting opponent, fight either'],
  ['Once per battle, when an enemy unit targets this unit, it can hide.', 'shooting opponent, fight either'],
  [
    'Once per battle round, you can target this unit with Heroic Intervention for 1CP less.',
    'charge opponent',
  ],
  [
    'Once per phase, you can re-roll one Hit roll, one Wound roll and one Damage roll.',
    'shooting your, fight either',
  ],
  [
    'Once per turn, you can turn one Hit roll or saving throw of this model into a 6.',
    'shooting either, fight either',
  ],
  ['When this unit or an enemy unit ends a move, it explodes.', 'movement either, charge either'],
  [
    'Once per battle, when an enemy unit ends a move within 8", roll a D6.',
    'movement opponent, charge opponent',
  ],
  ['When its unit destroys an enemy unit with a melee attack, roll a D6.', 'fight either'],
  ['Once per battle, that unit can re-roll a Battle-shock test.', 'command your reminder'],
  ['In the Reinforcements step of your Movement phase, one model returns.', 'movement your'],
  ['At the start of the battle, pick one enemy unit.', 'round-start either 1 choice'],
  ['Whenever the mark is destroyed, pick another one.', 'shooting your, fight either'],
  ['When this unit shoots, it can re-roll one Hit roll and one Wound roll.', 'shooting your'],
  ['When this unit is an Observer unit, its Guided units shoot better.', 'shooting your'],
  ['Whenever one of your units makes a Dark Pact, choose its effect.', 'shooting your, fight either'],
  [
    'Once per battle, before the Leadership test of a Dark Pact, it can try more.',
    'shooting your, fight either',
  ],
  ['After a TRANSPORT made a Normal or Advance move, a unit that leaves it can move.', 'movement your'],
  ['You gain a token for each enemy unit that this unit destroys.', 'shooting your, fight either'],
  ['When a friendly unit is destroyed within 6", gain a token.', 'shooting opponent, fight either'],
  ['Each time one of your units is destroyed, you gain a token.', 'shooting opponent, fight either'],
  ['Subtract 1 from the Damage of attacks that are allocated to this unit.', ''],
  ['An enemy unit near it can Fall Back only as a desperate escape.', 'movement opponent'],
  ['Enemy units that arrive from Reserves cannot be set up within 12" of it.', 'movement opponent'],
  ['When a friendly unit arrives from Reserves, place a marker.', 'movement your, movement opponent 2+3+4+5'],
  [
    'Weapons of a friendly unit that arrives as Reinforcements have [LANCE].',
    'movement your, movement opponent 2+3+4+5',
  ],
  ['When one of your units disembarks from a TRANSPORT, its weapons have [LANCE].', 'movement your'],
  ['When the equipped model makes an ingress move in your turn, roll a D6.', 'movement your'],
  ['Whenever it has made a Charge move, pick one enemy unit.', 'charge your'],
  [
    'When a unit is picked for a Normal move or declares a charge, it can make a pact.',
    'movement your, charge your',
  ],
  ['In your Command phase, from the fourth battle round on, roll a D6.', 'command your 4+5 reminder'],
  [
    'At the start of your Shooting phase or of the Fight phase, it can take a token.',
    'shooting your start reminder, fight either start reminder',
  ],
  [
    "Once an enemy unit has shot in your opponent's Shooting phase, it shoots as in your Shooting phase.",
    'shooting opponent',
  ],
  [
    'Before you roll dice for a unit, it can call for help.',
    'movement your, shooting either, charge your, fight either',
  ],
  [
    'Stratagems cost your opponent 1CP more for units within 12" of this model.',
    'command either, movement either, shooting either, charge either, fight either',
  ],
  // Each option has its own timing, since it is chosen only when it is used.
  [
    'In your Command phase, units are readied. A readied unit can use one of these:\n• Fury, when it is picked to fight: Re-roll.',
    'command your, fight either',
  ],
  // The timing of the options is ignored, since only the chosen one will apply.
  [
    'In your Command phase, choose one of the following.\nFury: In the Fight phase, re-roll.',
    'command your choice',
  ],
])('the phases of a rule are read from its text: %s', (text, times) => {
  // Entries stay in the order in which the text first yields them, so swapping two phases in an
  // expected string makes its row fail.
  expect(ruleTimes(text).map(told).join(', ')).toBe(times)
})

// "Any phase" names no particular phase, so the times come from the event patterns. With its
// "start" timing and the word "pick", each entry would get the prompt "choice", but prompts are
// added only if a sentence yields fewer than five entries, and this one yields exactly five.
test('a rule that can be used in every phase doesn’t pop up', () => {
  const times = ruleTimes('At the start of any phase, you can pick one unit.')
  // The strings end at "start", so a prompt on even one phase would fail the test.
  expect(times.map(told)).toEqual(
    ['command', 'movement', 'shooting', 'charge', 'fight'].map((phase) => `${phase} either start`),
  )
})

test('a rule about a core stratagem is due when the stratagem can be used in that edition', () => {
  // No phase is named here, so the words "Stratagem costs 0CP" lead to a search for stratagems
  // whose name occurs in the sentence. The phases and turns are then those in which the stratagem
  // found can be used.
  const text = 'Once per turn, the Fire Overwatch Stratagem costs 0CP for this unit.'
  expect(ruleTimes(text).map(told)).toEqual(['movement opponent'])
  // The same sentence gets a second entry only because the list for this edition also lets the
  // stratagem be used in the opponent's Charge phase.
  expect(ruleTimes(text, CORE_STRATAGEMS_10E).map(told)).toEqual(['movement opponent', 'charge opponent'])
})

test('a rule that makes a detachment’s stratagem cheaper is due when the stratagem can be used', () => {
  // The name must be spelled and capitalised as in the faction data, since it is looked up as an
  // exact part of the sentence.
  const text = 'Once per battle round, the Claimed for the Dark Gods Stratagem costs you 0CP.'
  // If the detachment is renamed or removed in the data, `find` returns undefined and the
  // destructuring throws, so the test stops here and not at the comparison.
  const { stratagems } = getFactionData('11e', 'chaos-knights')!.detachments!.find(
    ({ name }) => name === 'Lords of Dread',
  )!
  // The detachment's list replaces the core stratagems, it doesn't extend them. There is no
  // prompt, although the Command phase allows one, since the sentence has no word for a choice or
  // a task.
  expect(ruleTimes(text, stratagems).map(told)).toEqual(['command your'])
})
