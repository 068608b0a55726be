import type { Stratagem, UnitScope } from '@/w40k/data/records'

/** The stratagems that every army may use. */

const core = (
  name: string,
  cost: number,
  turn: Stratagem['turn'],
  texts: Pick<Stratagem, 'when' | 'target' | 'effect' | 'restrictions'>,
  appliesTo?: UnitScope,
): Stratagem => ({ name, cost, category: 'Core', turn, ...texts, ...(appliesTo && { appliesTo }) })

export const CORE_STRATAGEMS: readonly Stratagem[] = [
  core('Command Re-roll', 1, 'either', {
    when: 'Any phase, just after a roll for a friendly unit or model.',
    target: 'That unit or model.',
    effect: 'Re-roll that roll, test or saving throw. Of dice rolled together, re-roll one.',
  }),
  core('Counter-offensive', 2, 'opponent', {
    when: "During the Fight step of your opponent's Fight phase, as soon as an enemy unit is done resolving its attacks.",
    target: 'One friendly unit that is eligible to fight and has not fought yet in this phase.',
    effect: 'Your unit fights next.',
  }),
  core(
    'Epic Challenge',
    1,
    'either',
    {
      when: 'Fight phase, when a friendly CHARACTER unit is picked to fight.',
      target: 'One CHARACTER model of that unit.',
      effect: 'Until the end of the phase, melee attacks made by that model have [PRECISION].',
    },
    { keywords: ['Character'] },
  ),
  core('Insane Bravery', 1, 'your', {
    when: "In your Command phase's Battle-shock step, right before a friendly unit takes a Battle-shock test.",
    target: 'That unit.',
    effect: 'Your unit passes the test without a roll.',
    restrictions: 'Cannot be used more than once per battle.',
  }),
  core(
    'Explosives',
    1,
    'your',
    {
      when: 'Your Shooting phase.',
      target: 'One friendly GRENADES or EXPLOSIVES unit that is unengaged and eligible to shoot.',
      effect:
        'Pick one unengaged enemy unit that your unit can see within 8" and roll six D6: for each 4+, that enemy unit suffers 1 mortal wound.',
    },
    { keywords: ['Grenades', 'Explosives'] },
  ),
  core(
    'Crushing Impact',
    1,
    'your',
    {
      when: 'Your Charge phase, just after a friendly MONSTER or VEHICLE unit ends a Charge move.',
      target: 'That unit.',
      effect:
        'Pick one enemy unit within Engagement Range of a MONSTER or VEHICLE model of your unit and roll as many D6 as the Toughness of that model: for each 5+, that enemy unit suffers 1 mortal wound, up to 6.',
    },
    { keywords: ['Monster', 'Vehicle'] },
  ),
  core(
    'Rapid Ingress',
    1,
    'opponent',
    {
      when: "End of your opponent's Movement phase.",
      target: 'One friendly unit in Reserves.',
      effect: 'Your unit arrives on the battlefield as if this were your Movement phase.',
      restrictions: 'Cannot be used during the first battle round.',
    },
    { excludeKeywords: ['Aircraft'] },
  ),
  core(
    'Fire Overwatch',
    1,
    'opponent',
    {
      when: "End of your opponent's Movement phase.",
      target: 'One friendly unit that would be eligible to shoot in your Shooting phase.',
      effect:
        'Your unit shoots one visible enemy unit within 24". Until the end of the phase, its attacks hit on unmodified rolls of 6 only.',
    },
    { excludeKeywords: ['Titanic'] },
  ),
  core(
    'Smokescreen',
    1,
    'opponent',
    {
      when: "Start of your opponent's Shooting phase.",
      target: 'One friendly SMOKE unit.',
      effect: 'Until the end of the phase, your unit has the Benefit of Cover and Stealth.',
    },
    { keywords: ['Smoke'] },
  ),
  core(
    'Heroic Intervention',
    1,
    'opponent',
    {
      when: "End of your opponent's Charge phase.",
      target: 'One friendly unit that would be eligible to charge in your Charge phase.',
      effect:
        'Your unit declares a charge against enemy units within 6" that charged in this phase. It gets no Charge bonus.',
    },
    { anyOf: [{ excludeKeywords: ['Vehicle'] }, { keywords: ['Walker'] }, { keywords: ['Character'] }] },
  ),
]

export const CORE_STRATAGEMS_10E: readonly Stratagem[] = [
  core('Command Re-roll', 1, 'either', {
    when: 'Any phase, just after you roll for an attack, a save, a test, a charge or an Advance of a friendly unit.',
    target: 'That unit or model.',
    effect: 'Re-roll that roll, test or saving throw. Of dice rolled together, re-roll one.',
  }),
  core('Counter-offensive', 2, 'either', {
    when: 'Fight phase, just after an enemy unit has fought.',
    target:
      'One friendly unit within Engagement Range of an enemy unit that has not been picked to fight in this phase.',
    effect: 'Your unit fights next.',
  }),
  core(
    'Epic Challenge',
    1,
    'either',
    {
      when: 'Fight phase, when a friendly CHARACTER unit within Engagement Range of an Attached unit is picked to fight.',
      target: 'One CHARACTER model of that unit.',
      effect: 'Until the end of the phase, melee attacks made by that model have [PRECISION].',
    },
    { keywords: ['Character'] },
  ),
  core('Insane Bravery', 1, 'your', {
    when: 'Battle-shock step of your Command phase, just before a friendly unit takes a Battle-shock test.',
    target: 'That unit.',
    effect: 'Your unit passes the test without a roll.',
    restrictions: 'Cannot be used more than once per battle.',
  }),
  core(
    'Grenade',
    1,
    'your',
    {
      when: 'Your Shooting phase.',
      target:
        'One friendly GRENADES unit that is not within Engagement Range of enemy units and did not Advance, Fall Back or shoot in this turn.',
      effect:
        'Pick one enemy unit within 8" that a GRENADES model of your unit can see and that is not within Engagement Range of friendly units. Roll six D6: for each 4+, it suffers 1 mortal wound.',
    },
    { keywords: ['Grenades'] },
  ),
  core(
    'Tank Shock',
    1,
    'your',
    {
      when: 'Your Charge phase, just after a friendly VEHICLE unit ends a Charge move.',
      target: 'That unit.',
      effect:
        'Pick one enemy unit within Engagement Range of a VEHICLE model of your unit and roll as many D6 as the Toughness of that model: for each 5+, that enemy unit suffers 1 mortal wound, up to 6.',
    },
    { keywords: ['Vehicle'] },
  ),
  core('Rapid Ingress', 1, 'opponent', {
    when: "End of your opponent's Movement phase.",
    target: 'One friendly unit in Reserves.',
    effect:
      'Your unit arrives on the battlefield as if this were the Reinforcements step of your Movement phase.',
    restrictions: 'Your unit cannot arrive in a battle round in which it normally could not.',
  }),
  core(
    'Fire Overwatch',
    1,
    'opponent',
    {
      when: "Your opponent's Movement or Charge phase, just after an enemy unit is set up, or when one starts or ends a Normal, Advance or Fall Back move or declares a charge.",
      target:
        'One friendly unit within 24" of that enemy unit that would be eligible to shoot in your Shooting phase.',
      effect:
        'Your unit shoots that enemy unit if it can see it. Until the end of the phase, its attacks hit on unmodified rolls of 6 only.',
      restrictions: 'Once per turn.',
    },
    { excludeKeywords: ['Titanic'] },
  ),
  core(
    'Go to Ground',
    1,
    'opponent',
    {
      when: "Your opponent's Shooting phase, just after an enemy unit has picked its targets.",
      target: 'One friendly INFANTRY unit among those targets.',
      effect: 'Until the end of the phase, your unit has a 6+ invulnerable save and the Benefit of Cover.',
    },
    { keywords: ['Infantry'] },
  ),
  core(
    'Smokescreen',
    1,
    'opponent',
    {
      when: "Your opponent's Shooting phase, just after an enemy unit has picked its targets.",
      target: 'One friendly SMOKE unit among those targets.',
      effect: 'Until the end of the phase, your unit has the Benefit of Cover and Stealth.',
    },
    { keywords: ['Smoke'] },
  ),
  core(
    'Heroic Intervention',
    1,
    'opponent',
    {
      when: "Your opponent's Charge phase, just after an enemy unit ends a Charge move.",
      target:
        'One friendly unit within 6" of that enemy unit that would be eligible to charge it in your Charge phase.',
      effect: 'Your unit declares a charge against that enemy unit alone. It gets no Charge bonus.',
    },
    { anyOf: [{ excludeKeywords: ['Vehicle'] }, { keywords: ['Walker'] }] },
  ),
]
