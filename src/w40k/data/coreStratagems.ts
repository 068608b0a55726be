import type { Stratagem } from '@/w40k/data/records'

/** The stratagems that every army may use, as the 11th edition prints them. */
export const CORE_STRATAGEMS: readonly Stratagem[] = [
  {
    name: 'Command Re-roll',
    cost: 1,
    category: 'Core',
    turn: 'either',
    when: 'Any phase, just after an Advance, Charge, Hit, Wound, save, damage or hazard roll of a friendly unit or model, or a roll for its number of attacks.',
    target: 'That unit or model.',
    effect: 'Re-roll that roll. Of dice rolled together, re-roll one; a Charge roll is re-rolled whole.',
  },
  {
    name: 'Counter-offensive',
    cost: 2,
    category: 'Core',
    turn: 'opponent',
    when: "During the Fight step of your opponent's Fight phase, as soon as an enemy unit is done resolving its attacks.",
    target: 'One friendly unit that is eligible to fight and has not fought yet in this phase.',
    effect:
      'Your unit has the Fights First ability until the end of the phase and must be the next one that you pick to fight.',
  },
  {
    name: 'Epic Challenge',
    cost: 1,
    category: 'Core',
    turn: 'either',
    when: 'Fight phase, when a friendly CHARACTER unit is picked to fight.',
    target: 'One CHARACTER model of that unit.',
    effect: 'Until the end of the phase, melee attacks made by that model have [PRECISION].',
    appliesTo: { keywords: ['Character'] },
  },
  {
    name: 'Insane Bravery',
    cost: 1,
    category: 'Core',
    turn: 'your',
    when: "In your Command phase's Battle-shock step, right before a friendly unit takes a Battle-shock test.",
    target: 'That unit.',
    effect: 'Your unit passes the test without a roll.',
    restrictions: 'Cannot be used more than once per battle.',
  },
  {
    name: 'Explosives',
    cost: 1,
    category: 'Core',
    turn: 'your',
    when: 'Your Shooting phase.',
    target:
      'One friendly GRENADES or EXPLOSIVES unit that is unengaged, eligible to shoot and did not Advance this turn.',
    effect:
      'Pick one unengaged enemy unit within 8" that a GRENADES or EXPLOSIVES model of your unit can see and roll six D6: for each 4+, that enemy unit suffers 1 mortal wound.',
    appliesTo: { keywords: ['Grenades', 'Explosives'] },
  },
  {
    name: 'Crushing Impact',
    cost: 1,
    category: 'Core',
    turn: 'your',
    when: 'Your Charge phase, just after a friendly MONSTER or VEHICLE unit ends a Charge move.',
    target: 'That unit.',
    effect:
      'Pick one enemy unit and a model of your unit within Engagement Range of it, and roll as many D6 as the Toughness of that model: for each 5+, the enemy unit suffers 1 mortal wound, and for each 1, your unit does. Neither suffers more than 6.',
    appliesTo: { keywords: ['Monster', 'Vehicle'] },
  },
  {
    name: 'Rapid Ingress',
    cost: 1,
    category: 'Core',
    turn: 'opponent',
    when: "End of your opponent's Movement phase.",
    target: 'One friendly unit in Strategic Reserves (excluding AIRCRAFT units).',
    effect: 'Your unit arrives on the battlefield by an ingress move.',
    restrictions: 'Cannot be used during the first battle round.',
    appliesTo: { excludeKeywords: ['Aircraft'] },
  },
  {
    name: 'Fire Overwatch',
    cost: 1,
    category: 'Core',
    turn: 'opponent',
    when: "End of your opponent's Movement phase.",
    target: 'One friendly unit that is unengaged (excluding TITANIC units).',
    effect:
      'Your unit shoots at one visible enemy unit within 24" by snap shooting: only unmodified Hit rolls of 6 hit, they are no Critical Hits, and no Hit roll can be re-rolled.',
    appliesTo: { excludeKeywords: ['Titanic'] },
  },
  {
    name: 'Smokescreen',
    cost: 1,
    category: 'Core',
    turn: 'opponent',
    when: "Start of your opponent's Shooting phase.",
    target: 'One friendly SMOKE unit.',
    effect:
      'Until the end of the phase, your unit has the Benefit of Cover. So has every other unit that the attacker cannot see fully because of your unit.',
    appliesTo: { keywords: ['Smoke'] },
  },
  {
    name: 'Heroic Intervention',
    cost: 1,
    category: 'Core',
    turn: 'opponent',
    when: "End of your opponent's Charge phase.",
    target:
      'One friendly unengaged unit within 12" of an enemy unit (excluding VEHICLE units that are neither CHARACTER nor WALKER units).',
    effect:
      'Your unit declares a charge against enemy units that made a Charge move in this phase. For 1CP more, it can instead charge any enemy units within 6", and a Charge roll above 6 counts as 6.',
    appliesTo: {
      anyOf: [{ excludeKeywords: ['Vehicle'] }, { keywords: ['Walker'] }, { keywords: ['Character'] }],
    },
  },
]
