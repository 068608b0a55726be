/*
 * Supplies the rules summary as constant English text: a table of actions, then lists of sentences
 * on shooting, close combat, recovery, the End phase and the campaign. Nothing is calculated here,
 * and the only import is trk. Values that campaign.ts and profile.ts also hold are therefore
 * written out again in the sentences, and a change to a constant or formula there has to be
 * repeated here by hand.
 */
import { trk } from '@/i18n/tr'

// The rules in short, for use at the table. Their numbers are part of the texts; a test compares only some of them with
// the tables.

export interface NecroAction {
  name: string
  /** Missing if the action is part of another one. */
  cost?: 'single' | 'double' | 'free'
  /**
   * Inches are written with a straight double quote and apostrophes with a curly one, so that
   * neither ends the single-quoted string.
   */
  text: string
}

/**
 * Three entries describe distances that profile.ts calculates: Dash matches dashDistance without
 * Sprint, Retreat matches retreatDistance and Crawl matches crawlDistance. With BLANK_PROFILE (M
 * 5, I 3, S 3) that is 5 + 3 = 8 inches for a Dash, and 3 for a Retreat or a Crawl. Group
 * Activation is listed as 'single' although Leaders and Champions get it free, because cost holds
 * one value for everyone; the exception is in its text.
 */
export const NECRO_ACTIONS: readonly NecroAction[] = [
  { name: trk('Move'), cost: 'single', text: trk('Move up to its Movement.') },
  { name: trk('Dash'), cost: 'double', text: trk('Move up to its Movement plus its Initiative.') },
  {
    name: trk('Charge'),
    cost: 'double',
    text: trk(
      'Move its Movement plus D6" into base contact with an enemy, or to within 1" of a Seriously Injured one, then Fight for free.',
    ),
  },
  {
    name: trk('Engage'),
    cost: 'single',
    text: trk(
      'Move D6" into base contact with an enemy, or to within 1" of a Seriously Injured one, then Fight for free; allowed while Suppressed.',
    ),
  },
  { name: trk('Fight'), cost: 'double', text: trk('Attack an enemy in base contact.') },
  {
    name: trk('Retreat'),
    cost: 'double',
    text: trk('Leave a fight by moving its Initiative in inches, with no risk.'),
  },
  { name: trk('Shoot'), cost: 'single', text: trk('Fire a weapon that is not Heavy.') },
  {
    name: trk('Aimed Shot'),
    cost: 'double',
    text: trk('Fire a weapon that is not Heavy, with +1 to hit.'),
  },
  { name: trk('Braced Shot'), cost: 'double', text: trk('The only way to fire a Heavy weapon.') },
  {
    name: trk('Reload'),
    cost: 'single',
    text: trk('A weapon out of ammunition can fire again; a Scarce one needs its roll for it.'),
  },
  {
    name: trk('Group Activation'),
    cost: 'single',
    text: trk(
      'On a passed Leadership test, with -1 for each friend after the first, friends within 3" activate with it; free for Leaders and Champions.',
    ),
  },
  {
    name: trk('Interact'),
    cost: 'single',
    text: trk('Use a terminal, the controls of a door or an objective.'),
  },
  {
    name: trk('Coup de Grace'),
    text: trk(
      'Against a Seriously Injured enemy in reach, both sides roll a D6 and add their Strength: if the attacker’s total is equal or higher, the enemy goes Out of Action.',
    ),
  },
  {
    name: trk('Sabotage'),
    cost: 'single',
    text: trk('On a passed Intelligence test, a Seriously Damaged vehicle goes Out of Action.'),
  },
  {
    name: trk('Treat Ally'),
    text: trk(
      'A Seriously Injured friend within 1" makes its Recovery test at once, and this fighter adds one Injury dice.',
    ),
  },
  {
    name: trk('Tend Wounds'),
    cost: 'double',
    text: trk('Seriously Injured only: one more Injury dice at its Recovery test.'),
  },
  {
    name: trk('Crawl'),
    cost: 'double',
    text: trk('Seriously Injured only: move its Strength in inches.'),
  },
  {
    name: trk('Desperate Escape'),
    cost: 'double',
    text: trk(
      'Seriously Injured only: go Out of Action by choice; on a 3+ nothing follows, on a 1 or 2 it rolls for a Lasting Injury.',
    ),
  },
]

/**
 * The save that fails on 1 or 2 agrees with NECRO_STATS, where the best Save is 3: stepStat never
 * improves it beyond 3+.
 */
export const NECRO_SHOOTING: readonly string[] = [
  trk('A roll of 1 to hit always misses and a 6 always hits; range gives no weapon a bonus to hit.'),
  trk('A Seriously Injured target is hit at -1; a Suppressed one is shot at as normal.'),
  trk('Only a ranged attack can Suppress.'),
  trk('Cover and Long range don’t make a target harder to hit: they improve its save.'),
  trk('A save roll of 1 or 2 always fails.'),
  trk('Each hit that gets through takes one Wound, more with Damage (X).'),
  trk('At 0 Wounds a model is Injured: it rolls as many Injury dice as the weapon’s Lethality.'),
  trk('If you shoot into a fight, each hit lands on a random model in it.'),
  trk('Only weapons with Rapid Fire or Ammo can run out of ammunition.'),
]

/**
 * The order of the Initiative changes matters: an Unwieldy weapon sets it to 1 before a Charge
 * adds 2, so a charging fighter with Initiative 3 strikes at 3 with such a weapon and at 5
 * without. With 1 Attack, a charging fighter with Frenzy makes 1 + 1 + 1 = 3 attacks, and a fourth
 * with a secondary weapon.
 */
export const NECRO_COMBAT: readonly string[] = [
  trk(
    'All in a fight strike in the order of their Initiative: a Charge adds 2 to it, and an Unwieldy weapon first sets it to 1.',
  ),
  trk(
    'The model that activated makes all its Attacks, +1 for a Charge and +1 for Frenzy, with its primary weapon, and one more with a secondary weapon that is not Heavy.',
  ),
  trk('Every other model in the fight makes one attack.'),
  trk('A Light weapon makes one attack in a fight at most.'),
]

/**
 * Keep the first two sentences together and in this order: the "instead" in the second refers to
 * the Recovery test in the first.
 */
export const NECRO_RECOVERY: readonly string[] = [
  trk(
    'A model that begins its activation Seriously Injured makes its Recovery test as the activation ends; one hurt during it does not.',
  ),
  trk('With an enemy within 1" that is not Seriously Injured itself, it goes Out of Action instead.'),
  trk('A friend within 1" adds one Injury dice, and the best dice counts.'),
  trk('A model that recovers is Active again.'),
  trk(
    'A model that begins its activation Suppressed has one action and recovers as the activation ends; one Suppressed during its own activation keeps its actions and stays Suppressed.',
  ),
]

/**
 * The second sentence, "If it fails", depends on the Bottle check in the first. With a starting
 * crew of 9, the gang may bottle out from the third loss.
 */
export const NECRO_END_PHASE: readonly string[] = [
  trk(
    'A Bottle check is made only in a round in which one of the gang went Out of Action, on the best Leadership that the gang has on the table.',
  ),
  trk('If it fails, the player removes one model that is not Engaged, and two on a double six.'),
  trk(
    'Once a third of the starting crew is Out of Action, the gang may bottle out, and then loses the battle.',
  ),
  trk('Nerve: when a model goes Out of Action, friends within 3" test Cool or are Suppressed.'),
]

/**
 * These figures repeat campaign.ts: tradingPoints, DOC_FEE, DOC_BONUS_FEE, TRAIN_XP, WORK_INCOME,
 * WORK_INCOME_MAX and the bands of captureFate. For example, +2 on the doc's roll costs 30 + 2 ×
 * 50 = 130 credits, as docCost(2) returns, and five worked territories reach the limit of 75, so a
 * sixth brings nothing.
 */
export const NECRO_CAMPAIGN: readonly string[] = [
  trk(
    'A gang has one Leader, and no more Champions, Brutes and Hangers-on together than all its other fighters.',
  ),
  trk('Post-Battle, after each game: lasting injuries, territories and XP.'),
  trk('Post-Cycle, once every gang has played: the Trading Post, the doc, training and work.'),
  trk('Trading Points buy rare gear: 2 for the Leader and 1 for each Champion who goes.'),
  trk('The doc costs 30 credits, and 50 more for each +1 on its roll.'),
  trk('Training gives a fighter 2 XP; working a territory brings 15 credits, at most 75 a cycle.'),
  trk(
    'A captured fighter rolls a D6: on a 1 it dies, on 2 to 4 its gang pays a ransom of D6 times 10 credits, on 5 or 6 it escapes.',
  ),
]
