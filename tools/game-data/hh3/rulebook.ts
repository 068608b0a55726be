/*
 * Holds rules data as plain constants: the common reactions keyed by name, and one object with
 * missions, scoring, challenges, psychic rules, vehicles and statuses. Nothing here calculates at
 * play time; the effects are sentences for a reader, while fields such as `when`, `die`, `roll`
 * and `firstTn` are short values. Both imports are types only, so the module loads no other at run
 * time. `CHECK` is built into texts whose details are left open, so rewording it changes them all.
 * The order of declarations counts: `RULEBOOK_RULES` calls `mission` and reads `GLANCING` while
 * the module loads, so a `const` moved below it would throw a ReferenceError.
 */
import type { HH3BattleRules, HH3Mission } from '@/hh3/data/records'
import type { ReactionRow } from './reactions.ts'

// The battle rules for every army, from public descriptions. Where these have gaps, players are told to check their
// rulebook.

const CHECK = 'check your rulebook'

/** Reactions that every army can make. */
export const COMMON_REACTIONS: Record<string, ReactionRow> = {
  'Return Fire': {
    kind: 'core',
    when: 'shooting/attack',
    trigger: 'An enemy shoots at the unit.',
    effect:
      'The unit shoots back at him. Vehicles use their Defensive weapons only, Walkers all. These shots cause no tactical statuses.',
  },
  Overwatch: {
    kind: 'core',
    when: 'assault/charge',
    trigger: 'An enemy charges the unit.',
    effect:
      'The unit shoots at him. Vehicles use their Defensive weapons only, Walkers all. These shots cause no tactical statuses.',
  },
  Interceptor: {
    kind: 'advanced',
    when: 'movement/reserves',
    trigger: 'An enemy unit arrives from Reserves, by Deep Strike or otherwise, in sight of the unit.',
    effect:
      'The unit shoots at it. Vehicles use their Defensive weapons only, Walkers all. These shots cause no tactical statuses.',
  },
  'Heroic Intervention': {
    kind: 'advanced',
    when: 'assault/challenge',
    trigger: 'The active player issues no challenge in a combat of the unit.',
    effect: 'You issue the challenge in his place.',
  },
  'Death or Glory': {
    kind: 'advanced',
    when: 'movement/move',
    trigger: "An enemy vehicle moves through the unit. Flyers can't be stopped so.",
    effect: `The unit attacks the vehicle before it moves on. For how: ${CHECK}.`,
  },
  Nullify: {
    discipline: 'Psyker',
    carriedBy: ['Ex Oblivio'],
    when: 'any/any',
    trigger: 'An enemy manifests a psychic power near a Psyker of yours.',
    effect: `The Psyker tries to stop the power. For the range and the roll: ${CHECK}.`,
  },
}

/**
 * Builds a mission from its number and the die results that select it; all else is the same for
 * each. `mission(2, '3-4')` gives the id `core-2` and the name `Core Mission 2 (check your
 * rulebook)`. The die is kept as text and not checked here, so the callers must see to it that the
 * ranges cover 1 to 6 without gap or overlap. The keys of `secondaries` are the same four as in
 * `RULEBOOK_RULES.secondaries`, where their texts are: add or rename a key in both places. Each
 * call makes new arrays and objects, so a change to one mission can't reach another.
 */
const mission = (id: number, die: string): HH3Mission => ({
  id: `core-${id}`,
  name: `Core Mission ${id} (${CHECK})`,
  die,
  objectives: [
    { count: 2, value: 3 },
    { count: 1, value: 1 },
  ],
  secondaries: { slayTheWarlord: 3, giantKiller: 3, firstStrike: 3, lastManStanding: 3 },
})

/**
 * The three rows of the vehicle damage table share this name, so it can't serve as a key for them:
 * only `roll` and `status` tell the rows apart. A roll of 3, for example, falls into the row '3-4'
 * and gives `suppressed`. Together the rows cover 1 to 6 once each, which must stay so if a range
 * is changed. The statuses in that table are in lower case, while `statuses.list` writes the same
 * words with a capital, so a plain comparison of `pinned` with `Pinned` finds no match.
 */
const GLANCING = 'Glancing Hit'

/**
 * Some facts stand here twice and must change together: the Perils results are in `perilsTable`
 * and in the sentence `perils`. In `sizeBonus`, the row without `upTo` has no limit and must stay
 * last: a size of 2000 is past 1500 and gets 1 + 1 = 2. The targets in `aerialReserves` start at 3
 * and rise by 1 to at most 6: 3, 4, 5, 6, then 6 again. In `statuses`, a line break parts what a
 * status does from how it ends. The `subTypes` texts begin in lower case, unlike the other rules,
 * so they read as the rest of a sentence.
 */
export const RULEBOOK_RULES: HH3BattleRules = {
  allotment: { base: 1, sizeBonus: [{ upTo: 1500, bonus: 0 }, { bonus: 1 }] },
  missions: [mission(1, '1-2'), mission(2, '3-4'), mission(3, '5-6')],
  secondaries: {
    slayTheWarlord: 'An enemy unit from a High Command slot has been destroyed.',
    giantKiller: 'An enemy unit from a Lord of War or Warlord slot has been destroyed.',
    firstStrike:
      'An enemy unit has been destroyed, or driven off the table, in the first player turn of this side.',
    lastManStanding: `For what is left on the table when the battle ends. How the sides are compared: ${CHECK}.`,
  },
  scoring: {
    suddenDeath:
      "A side without a model on the battlefield ends the battle. Flyers that wait in Aerial Reserves don't save it.",
  },
  challenge: {
    // These gambits come from a single source. Their printed names may be longer.
    coreGambits: [
      { name: 'Seize', effect: 'The die of the Focus roll may be rolled again.' },
      { name: 'Flurry', effect: 'D3 more attacks. All do 1 damage, and nothing changes that.' },
      {
        name: 'Test',
        effect:
          'No bonus to the Focus roll, and no attack for going first. Who survives the round counts as having won it.',
      },
      {
        name: 'Guard Up',
        effect:
          '1 more Weapon Skill, but a single attack. Each miss of the enemy adds 1 to the next Focus roll.',
      },
      {
        name: 'Taunt',
        effect:
          "Weapon Skill and Attacks sink to the enemy's, or by 1 where they are equal. A won challenge gains 1 more Combat Resolution Point for each time that this was chosen.",
      },
      {
        name: 'Grandstand',
        effect:
          'One more die for the Focus roll, of which the highest is dropped. Outside Support counts as more attacks, not for the Focus roll.',
      },
      {
        name: 'Feint',
        effect: "Only with the Challenge Advantage: name a gambit that the enemy can't choose.",
      },
      {
        name: 'Withdraw',
        effect:
          'A single attack. A survivor without the Challenge Advantage may end the challenge, and nobody gains Combat Resolution Points for it.',
      },
      {
        name: 'Finishing Blow',
        effect:
          'One more die for the Focus roll, of which the highest is dropped. 1 more Strength and 1 more damage.',
      },
    ],
    rules: {
      focus:
        'Focus roll: a die, plus Combat Initiative and Outside Support, less the wounds lost. The higher one has the Challenge Advantage: he strikes first with 1 more attack, and chooses his gambit first in the next round. Both never choose the same one.',
      resolutionPoints: `Who wins the challenge gains Combat Resolution Points for his side. How many: ${CHECK}.`,
      panic: 'The side that loses the combat makes a Leadership Check, and is Routed if it fails.',
    },
  },
  psychicRules: {
    perilsTable: [
      {
        roll: '1 or 6',
        name: 'Warp Rupture',
        effect: 'The unit takes 13 wounds less its Willpower. Only invulnerable saves help.',
      },
      { roll: '2-5', name: 'Ætheric Feedback', effect: 'The unit is Stunned.' },
    ],
    rules: {
      oncePerTurn: 'Each unit can try one power in a player turn, and is spent even if it fails.',
      perils:
        'A double on the Willpower Check brings Perils of the Warp. Roll a die: 2 to 5 is Ætheric Feedback, 1 or 6 a Warp Rupture.',
    },
  },
  vehicle: {
    damageTable: [
      { roll: '1-2', name: GLANCING, status: 'pinned' },
      { roll: '3-4', name: GLANCING, status: 'suppressed' },
      { roll: '5-6', name: GLANCING, status: 'stunned' },
    ],
    rules: {
      penetrating: 'A penetrating hit costs Hull Points, as many as the damage of the weapon.',
      apTest:
        'A die plus Strength against the armour of the side that was hit: lower does nothing, equal is a glancing hit, higher a penetrating one.',
      glancing: `A glancing hit costs no Hull Point, but brings a roll on this table. Which roll gives which status: ${CHECK}.`,
      heavyException: 'Super-heavy vehicles and Flyers lose a Hull Point in place of the roll.',
      duplicate:
        'A status that the vehicle has already costs it a Hull Point, against which there is no save.',
    },
    subTypes: {
      antigrav:
        'it moves over terrain and units, but can\'t end its move in impassable terrain or within 1" of others.',
      flyer:
        "it gains no tactical status, is never in combat, and can't react unless the reaction allows it. It ignores terrain as it moves.",
      rapid:
        'it can Rush, always 6" further. It then shoots with snap shots only, and nobody can get out of it.',
      stable:
        'it shoots as if it had stayed where it was, unless it rushed, and at several targets without snap shots.',
      superHeavy:
        'it shoots as if it had stayed where it was, at several targets without snap shots, and ignores difficult and dangerous terrain.',
      transport:
        'it carries one unit of Infantry or Paragons of its own faction; Super-heavy ones carry several.',
    },
    transport: {
      embark: 'A unit embarks whole or not at all, one model for each point of capacity.',
      emergency: `When its transport is lost, the unit makes an Emergency Disembarkation. What that costs: ${CHECK}.`,
      destroyed: 'Mark the unit as no longer embarked when it has got out.',
    },
    flyerAssignments: [
      {
        id: 'attack',
        name: 'Combat Assignment',
        effect: `The Flyer arrives to attack. What this assignment allows: ${CHECK}.`,
      },
      { id: 'drop', name: 'Drop', effect: 'The Flyer arrives and sets down a unit that it carries.' },
      { id: 'extraction', name: 'Extraction', effect: 'The Flyer arrives and takes a unit aboard.' },
    ],
    aerialReserves: {
      cadence: `A Flyer arrives when a die reaches its target, and leaves again when your Shooting phase ends. Each return makes the next arrival harder. For the targets and further assignments: ${CHECK}.`,
      firstTn: 3,
      tnStep: 1,
      tnMax: 6,
    },
  },
  statuses: {
    list: [
      {
        name: 'Pinned',
        effect:
          "The unit can't move, Rush or charge.\nA passed Cool Check in the Statuses sub-phase ends it.",
      },
      {
        name: 'Suppressed',
        effect:
          'The unit shoots with snap shots only.\nA passed Cool Check in the Statuses sub-phase ends it.',
      },
      {
        name: 'Stunned',
        effect: "The unit can't react.\nA passed Cool Check in the Statuses sub-phase ends it.",
      },
      {
        name: 'Routed',
        effect:
          "The unit falls back, shoots with snap shots only, can't react, and is lost at the table edge. It takes the place of all other statuses.\nA passed Leadership Check in the Statuses sub-phase ends it.",
      },
      {
        name: 'Disgraced',
        effect:
          'The unit has refused a challenge. As with every status, it holds no objective, charges in disorder and fights last.\nIt ends by itself in the next Statuses sub-phase.',
      },
    ],
  },
}
