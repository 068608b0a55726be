/*
 * Holds one constant of battle rules, in which a small helper completes each reaction from
 * defaults. The records point at each other by plain text: a tactica's `advancedReaction` repeats
 * the name of a reaction, its `gambit` the name of a gambit, and the `state` of a rule the id of a
 * legion state. Renaming one end therefore means renaming the other. Nothing is frozen here, but
 * `TEST_PACK` includes this object and freezes it in place.
 */
import type { HH3BattleRules, HH3Reaction } from '../data/records'

// The battle rules of the invented data pack.

const reaction = (name: string, more: Partial<HH3Reaction> = {}): HH3Reaction => ({
  name,
  kind: 'core',
  cost: 1,
  window: { phase: 'any', subPhase: 'any' },
  trigger: 'A charge.',
  effect: 'They stand.',
  ...more,
})

/**
 * The fields given to `reaction` replace defaults whole, so a custom `window` has to give both
 * phase and subphase. "Hold the Wall" overrides only its kind and designation, and thus keeps cost
 * 1 and the window any/any. The two tacticas share a legion and differ in variant, so the legion
 * alone doesn't identify one. The mission dice 1-3 and 4-6 cover a six-sided die without gap or
 * overlap, as do the damage rolls 1-4 and 5-6. "Wolf Captain" repeats the name of a unit in the
 * pack.
 */
export const TEST_BATTLE: HH3BattleRules = {
  allotment: { base: 1, sizeBonus: [{ upTo: 2000, bonus: 0 }, { bonus: 1 }] },
  reactions: [
    reaction('Hold the Wall', { kind: 'faction', designation: 'Wall Cohort' }),
    reaction('Over the Top', { kind: 'faction', designation: 'Assault Cohort' }),
    reaction('Shoot Back', { window: { phase: 'shooting', subPhase: 'attack' } }),
    reaction('Great Volley', { cost: 2, window: { phase: 'movement', subPhase: 'any' } }),
    reaction('Last Stand', { oncePerBattle: true, window: { phase: 'assault', subPhase: 'charge' } }),
    reaction('Ward', { costOnPass: true, window: { phase: 'start', subPhase: 'effects' } }),
    reaction('Pack Tactics', { kind: 'faction', legionGate: ['space-wolves'] }),
    reaction('Bestial Charge', { kind: 'faction', legionGate: ['space-wolves'] }),
    reaction('Machine Spite', { kind: 'faction', legionGate: ['mechanicum'] }),
  ],
  tacticas: [
    {
      legion: 'space-wolves',
      variant: 'astartes',
      advancedReaction: 'Pack Tactics',
      gambit: 'Saga',
      rules: [{ name: 'Hunters' }],
    },
    {
      legion: 'space-wolves',
      variant: 'hereticus',
      advancedReaction: 'Bestial Charge',
      rules: [{ name: 'Beasts', state: 'lost-to-the-nails' }],
    },
  ],
  missions: [
    {
      id: 'crossing',
      name: 'The Crossing',
      die: '1-3',
      objectives: [
        { count: 2, value: 3 },
        { count: 1, value: 1 },
      ],
      secondaries: { slayTheWarlord: 3, giantKiller: 2, firstStrike: 1, lastManStanding: 4 },
    },
    {
      id: 'breach',
      name: 'The Breach',
      die: '4-6',
      objectives: [{ count: 2, value: 1 }],
      specialRules: ['window-of-opportunity'],
      secondaries: { slayTheWarlord: 3 },
    },
  ],
  secondaries: { slayTheWarlord: 'The enemy warlord has fallen.' },
  scoring: { suddenDeath: 'The battle ends at once.' },
  challenge: { coreGambits: [{ name: 'Guard', effect: 'A careful blow.' }], rules: { focus: 'Roll a die.' } },
  gambits: [
    { name: 'Saga', effect: 'A tale to tell.' },
    { name: 'Captain’s Pride', effect: 'He stands.', unit: 'Wolf Captain' },
  ],
  psychic: [
    {
      name: 'Storm Call',
      discipline: 'Wolf Captain',
      window: { phase: 'start', subPhase: 'effects' },
      effect: 'A storm.',
    },
  ],
  psychicRules: { rules: { oncePerTurn: 'Once a turn.', perils: 'Beware of doubles.' } },
  legionStates: [
    { id: 'lost-to-the-nails', legion: 'space-wolves', name: 'Lost to the Nails', effect: 'They rage.' },
  ],
  vehicle: {
    damageTable: [
      { roll: '1-4', name: 'Tracks Hit', status: 'pinned' },
      { roll: '5-6', name: 'Crew Shaken', status: 'stunned' },
    ],
    flyerAssignments: [
      { id: 'strike', name: 'Strike', effect: 'It attacks.' },
      { id: 'extraction', name: 'Extraction', effect: 'It takes a unit aboard.' },
    ],
    aerialReserves: { firstTn: 3, tnStep: 1, tnMax: 6 },
  },
}
