/*
 * Holds the rules text of the Legions as plain data, in two tables that are linked by id. An entry
 * of the first table belongs to a legion and a variant together: Emperor's Children and World
 * Eaters appear twice, once as astartes and once as hereticus, so a search by legion alone can
 * find the wrong one. A rule that can put a unit into a lasting state carries the id of that
 * state, and the second table describes what the state does and when it ends. A change to such an
 * id has to be made in both tables.
 */
import type { HH3BattleRules, HH3Tactica } from '@/hh3/data/records'
import type { ListId } from './lists.ts'

/**
 * Builds one entry, turning the record of rules into a list in the order they are written. The
 * keys of states have to repeat a rule's name exactly: with any other spelling the rule simply
 * gets no state, and the compiler doesn't notice, as both are plain strings. Fields in more are
 * spread last and replace the defaults, so { variant: 'hereticus' } wins over 'astartes', and
 * rules given there would replace the whole list. For the second World Eaters entry this gives the
 * variant hereticus and a single rule, The Nails' Bite, with the state lost-to-the-nails.
 */
const rite = (
  legion: ListId,
  advancedReaction: string,
  gambit: string,
  rules: Record<string, string>,
  more: Partial<HH3Tactica> = {},
  states: Record<string, string> = {},
): HH3Tactica => ({
  legion,
  variant: 'astartes',
  advancedReaction,
  gambit,
  rules: Object.entries(rules).map(([name, effect]) => ({
    name,
    effect,
    ...(states[name] && { state: states[name] }),
  })),
  ...more,
})

/** The rules that each Legion has through its rite. */
export const LEGION_TACTICAS: HH3Tactica[] = [
  rite('dark-angels', 'Vengeance of the First Legion', 'Sword of the Order', {
    'The Angel of Death':
      'The Leadership of these models is never below 6. The Fear Special Rule takes no more than 1 off their characteristics, whatever its value.',
  }),
  rite('emperors-children', 'Perfect Counter', 'Paragon of Excellence', {
    'Flawless Execution': 'After a charge these models have 1 more Combat Initiative until the phase ends.',
  }),
  rite(
    'emperors-children',
    'Twisted Desire',
    'The Broken Mirror',
    {
      'Lords of Profligacy': 'When a unit of such models has been shot at, you can have it become Stupefied.',
    },
    { variant: 'hereticus' },
    { 'Lords of Profligacy': 'stupefied' },
  ),
  rite('iron-warriors', 'Bitter Fury', 'Spiteful Demise', {
    'The Bitter End':
      'If most of a unit are such models, the rules Panic, Pinning, Stun and Suppressive take nothing off its Cool and Leadership.',
  }),
  rite('white-scars', 'Chasing the Wind', 'The Path of the Warrior', {
    'Swift of Action': 'At the start of your turn you can give these models 2 more Movement for that turn.',
  }),
  rite('space-wolves', 'Bestial Savagery', 'A Saga Woven of Glory', {
    "The Hunter's Strike": 'The Set-up Moves of these models are 2" longer, but no longer than 6".',
  }),
  rite('imperial-fists', 'Bastion of Fire', 'A Wall Unyielding', {
    'Fire Discipline':
      'When a unit of such models shoots, add 1 to hit for Bolt and Auto weapons in fire groups of more than five dice.',
  }),
  rite('night-lords', 'Better Part of Valour', 'Nostraman Courage', {
    'A Talent for Murder':
      'In a combat with an enemy unit under a tactical status, these models have 1 more Weapon Skill.',
  }),
  rite('blood-angels', 'Wrath of Angels', 'Thrall of the Red Thirst', {
    'Encarmine Fury': 'After a charge these models have 1 more Strength until the turn ends.',
  }),
  rite('iron-hands', 'Spite of the Gorgon', 'Legion of One', {
    "The Gorgon's Scales": 'Shots at a unit of such models wound with 1 less Strength.',
  }),
  rite('world-eaters', 'Brutal Tide', 'Violent Overkill', {
    'Violence Incarnate': 'After a charge these models have 1 more Attacks until the phase ends.',
  }),
  rite(
    'world-eaters',
    'Furious Charge',
    'Brutal Dismemberment',
    {
      "The Nails' Bite":
        'When a unit of such models fails a Leadership Check, you can have it become Lost to the Nails.',
    },
    { variant: 'hereticus' },
    { "The Nails' Bite": 'lost-to-the-nails' },
  ),
  rite('ultramarines', 'Retribution Strike', 'Aegis of Wisdom', {
    'Tactical Flexibility': 'Once a turn, a reaction of a unit of such models costs 1 point less.',
  }),
  rite('death-guard', 'Barbaran Endurance', 'Steadfast Resilience', {
    'Remorseless Advance':
      'These models can move up to 4", without a Rush, and still use the Heavy Special Rule. Difficult terrain doesn\'t slow them down.',
  }),
  rite('thousand-sons', 'Fortress of the Mind', 'Prophetic Duellist', {
    'Cult Arcana':
      'These models are Psykers and have 1 more Willpower, which the datasheets of a force include.',
  }),
  rite('sons-of-horus', 'Warrior Pride', 'Merciless Strike', {
    'Death Dealers': "The volleys of these models aren't snap shots.",
  }),
  rite('word-bearers', 'Glorious Martyrdom', 'Beseech the Gods', {
    'Unwavering Conviction': 'You score 1 more Combat Resolution point in a combat with such a model.',
  }),
  rite('salamanders', 'Selfless Burden', 'Duty is Sacrifice', {
    'Promethean Endurance':
      "Unmodified rolls of 1 and 2 never wound a unit of such models, whatever the Strength or the rules of the weapon. Armour penetration isn't affected.",
    'Blood of Fire': 'The Panic Special Rule of Flame weapons has no effect on a unit of such models.',
  }),
  rite('raven-guard', 'Shadow Veil', 'Decapitation Strike', {
    'Shadow Walkers':
      'If nobody in the attacking unit is closer than 18", shots at a unit of such models are snap shots.',
  }),
  rite('alpha-legion', 'Smoke and Mirrors', 'I Am Alpharius', {
    'Lies and Obfuscation':
      'For the shooting, charges and reactions of enemies, these models count as 2" further away than they are.',
  }),
  // Armies without a rite. Their reactions and gambits are found by the army's id instead.
  {
    legion: 'blackshields',
    variant: 'astartes',
    rules: [
      {
        name: 'Bastard Sons of Fate',
        effect:
          'While Pinned, Suppressed or Stunned, these models have 1 more Toughness and Strength; 2 more under several of these statuses.',
      },
    ],
  },
  {
    legion: 'shattered-legions',
    variant: 'astartes',
    rules: [
      {
        name: 'Mutable Tactics',
        effect:
          'These models have what each Legion of the force brings. If it has only two, they also have 1 more Leadership and Cool in battle turns 2 and 3, and 2 more from battle turn 4 on.',
      },
    ],
  },
  {
    legion: 'legio-custodes',
    variant: 'astartes',
    rules: [
      {
        name: 'Only in Death',
        effect:
          "A unit of such models that fails its Panic check in a combat is Stunned in place of Routed. It can't choose to fall back or to disengage, but may disengage if all of them have the Antigrav sub-type.",
      },
    ],
  },
]

/**
 * The states that rules above refer to through their state field: Lords of Profligacy leads to
 * stupefied and The Nails' Bite to lost-to-the-nails. Each id has to match the one given to rite,
 * and legion names the army whose rule brings the state. The line break in an effect separates
 * what holds while the state lasts from the step that is taken in a certain phase and can end it:
 * a passed Cool Check for Stupefied, or no enemy within 12" for Lost to the Nails. Keep that order
 * when a state is added, so that the texts read alike.
 */
export const LEGION_UNIT_STATES: NonNullable<HH3BattleRules['legionStates']> = [
  {
    id: 'stupefied',
    legion: 'emperors-children',
    name: 'Stupefied',
    effect:
      "The unit loses all tactical statuses and gains none. It has Feel No Pain (6+) and 1 more Strength, can't react, and shoots with snap shots only.\nIn the Effects sub-phase of your End phase it makes a Cool Check. If it passes, the state ends.",
  },
  {
    id: 'lost-to-the-nails',
    legion: 'world-eaters',
    name: 'Lost to the Nails',
    broughtBy: 'Exhortation of Butchery',
    effect:
      'The unit loses all tactical statuses. It has 1 more Attacks, 1" more for Set-up Moves, and at least Leadership, Cool and Willpower 10.\nAs your Charge sub-phase starts, it has to charge the closest enemy within 12". If there is none, the state ends.',
  },
]
