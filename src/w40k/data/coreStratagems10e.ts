import type { Stratagem } from '@/w40k/data/records'

/** The stratagems that every army may use, as the 10th edition prints them. */
export const CORE_STRATAGEMS_10E: readonly Stratagem[] = [
  {
    name: 'Command Re-roll',
    cost: 1,
    category: 'Core',
    turn: 'either',
    when: 'Any phase, just after you roll for an attack, a save, a charge, an Advance, a Desperate Escape test or a Hazardous test of a friendly unit.',
    target: 'That unit or model.',
    effect: 'Re-roll that roll, test or saving throw. Of dice rolled together, re-roll one.',
  },
  {
    name: 'Counter-offensive',
    cost: 2,
    category: 'Core',
    turn: 'either',
    when: 'Fight phase, just after an enemy unit has fought.',
    target:
      'One friendly unit within Engagement Range of an enemy unit that has not been picked to fight in this phase.',
    effect: 'Your unit fights next.',
  },
  {
    name: 'Epic Challenge',
    cost: 1,
    category: 'Core',
    turn: 'either',
    when: 'Fight phase, when a friendly CHARACTER unit within Engagement Range of an Attached unit is picked to fight.',
    target: 'One CHARACTER model of that unit.',
    effect: 'Until the end of the phase, melee attacks made by that model have [PRECISION].',
    appliesTo: { keywords: ['Character'] },
  },
  {
    name: 'Insane Bravery',
    cost: 1,
    category: 'Core',
    turn: 'your',
    when: 'Battle-shock step of your Command phase, just before a friendly unit takes a Battle-shock test.',
    target: 'That unit.',
    effect: 'Your unit passes the test without a roll.',
    restrictions: 'Cannot be used more than once per battle.',
  },
  {
    name: 'Grenade',
    cost: 1,
    category: 'Core',
    turn: 'your',
    when: 'Your Shooting phase.',
    target:
      'One friendly GRENADES unit that is not within Engagement Range of enemy units and did not Advance, Fall Back or shoot in this turn.',
    effect:
      'Pick one enemy unit within 8" that a GRENADES model of your unit can see and that is not within Engagement Range of friendly units. Roll six D6: for each 4+, it suffers 1 mortal wound.',
    appliesTo: { keywords: ['Grenades'] },
  },
  {
    name: 'Tank Shock',
    cost: 1,
    category: 'Core',
    turn: 'your',
    when: 'Your Charge phase, just after a friendly VEHICLE unit ends a Charge move.',
    target: 'That unit.',
    effect:
      'Pick one enemy unit within Engagement Range of a VEHICLE model of your unit and roll as many D6 as the Toughness of that model: for each 5+, that enemy unit suffers 1 mortal wound, up to 6.',
    appliesTo: { keywords: ['Vehicle'] },
  },
  {
    name: 'Rapid Ingress',
    cost: 1,
    category: 'Core',
    turn: 'opponent',
    when: "End of your opponent's Movement phase.",
    target: 'One friendly unit in Reserves.',
    effect:
      'Your unit arrives on the battlefield as if this were the Reinforcements step of your Movement phase.',
    restrictions: 'Your unit cannot arrive in a battle round in which it normally could not.',
  },
  {
    name: 'Fire Overwatch',
    cost: 1,
    category: 'Core',
    turn: 'opponent',
    when: "Your opponent's Movement or Charge phase, just after an enemy unit is set up, or when one starts or ends a Normal, Advance or Fall Back move or declares a charge.",
    target:
      'One friendly unit within 24" of that enemy unit that would be eligible to shoot in your Shooting phase.',
    effect:
      'Your unit shoots that enemy unit if it can see it. Until the end of the phase, its attacks hit on unmodified rolls of 6 only.',
    restrictions: 'Once per turn.',
    appliesTo: { excludeKeywords: ['Titanic'] },
  },
  {
    name: 'Go to Ground',
    cost: 1,
    category: 'Core',
    turn: 'opponent',
    when: "Your opponent's Shooting phase, just after an enemy unit has picked its targets.",
    target: 'One friendly INFANTRY unit among those targets.',
    effect: 'Until the end of the phase, your unit has a 6+ invulnerable save and the Benefit of Cover.',
    appliesTo: { keywords: ['Infantry'] },
  },
  {
    name: 'Smokescreen',
    cost: 1,
    category: 'Core',
    turn: 'opponent',
    when: "Your opponent's Shooting phase, just after an enemy unit has picked its targets.",
    target: 'One friendly SMOKE unit among those targets.',
    effect: 'Until the end of the phase, your unit has the Benefit of Cover and Stealth.',
    appliesTo: { keywords: ['Smoke'] },
  },
  {
    name: 'Heroic Intervention',
    cost: 1,
    category: 'Core',
    turn: 'opponent',
    when: "Your opponent's Charge phase, just after an enemy unit ends a Charge move.",
    target:
      'One friendly unit within 6" of that enemy unit that would be eligible to charge it in your Charge phase.',
    effect: 'Your unit declares a charge against that enemy unit alone. It gets no Charge bonus.',
    appliesTo: { anyOf: [{ excludeKeywords: ['Vehicle'] }, { keywords: ['Walker'] }] },
  },
]
