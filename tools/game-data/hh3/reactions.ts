/*
 * Holds a catalogue of tabletop game reactions as hand-written rows: the moment of each, what sets
 * it off, what it does and who may make it. A row keeps its moment as a short string, and
 * parsePhaseWindow turns such a string into the pair of fields that HH3Window wants. Rows tied to
 * a Legion or a Solar Auxilia regiment pass through small helpers that add the gate fields, so the
 * table stays plain data. It is built once, as the module loads, so the helpers and shared
 * fragments must stand above it. Trigger and effect are prose that nothing here interprets.
 */
import type { HH3Reaction, HH3Window } from '@/hh3/data/records'
import type { ListId } from './lists.ts'

/** Reads a moment such as "shooting/attack": a phase and its step. */
export const parsePhaseWindow = (moment: string): HH3Window => {
  // The defaults stand in for parts that the split doesn't yield. "shooting" alone gives phase
  // "shooting" and subPhase "", and an empty string gives two empty strings, so neither field is
  // ever undefined. Parts after a second slash are dropped: "assault/fight/late" reads the same as
  // "assault/fight". Nothing is trimmed or put in lower case, so "assault / fight" would give
  // "assault " with a trailing space and " fight" with a leading one, which equal none of the
  // plain names used in the table.
  const [phase = '', subPhase = ''] = moment.split('/')
  // The pair isn't checked against a list of known phases: a misspelt moment comes back as it was
  // written, and no error points to it. "any/any", the moment of Marshal Effect, gets no special
  // treatment either and becomes phase "any" with subPhase "any", so whoever compares windows has
  // to know that word. One call reads one moment. A row with a second moment needs a second call
  // for `or`, and only if that field is set, because calling split on undefined throws.
  return { phase, subPhase }
}

/**
 * The form in which a reaction is written by hand, as opposed to the finished HH3Reaction. The
 * name is left out because the key in REACTIONS gives it, and the two windows because `when` and
 * `or` hold them as strings. Everything else of the record is optional through Partial, so a row
 * states just what sets it apart: a row without `cost` or `kind` says nothing about them, and no
 * default is filled in here. Fields such as oncePerBattle, discipline or modelGate come from
 * HH3Reaction, so a misspelt field name in a row fails to compile.
 */
export interface ReactionRow
  extends Partial<Omit<HH3Reaction, 'name' | 'window' | 'altWindow' | 'trigger' | 'effect'>> {
  /**
   * The moment at which the reaction can be made, as phase, slash and sub-phase in lower case,
   * ready for parsePhaseWindow. Every row needs one. The type is a plain string, so the compiler
   * accepts a typing error such as "asault/charge"; copy the spelling from a row that has the same
   * moment. It goes no finer than the sub-phase: Retribution Strike in step 3 and Glorious
   * Martyrdom in step 5 both have "shooting/attack", and the step is told in the trigger alone.
   */
  when: string
  /**
   * A second moment in the same format, for a reaction that fits two parts of the turn.
   * Shieldwall! has "shooting/attack" here as `when` and "assault/charge" as `or`, since it
   * answers both shots and charges. Leave it out where there is one moment; an empty string would
   * be read as a window with two empty names. The row still has a single trigger and a single
   * effect, so their wording must hold for both moments. There is room for one alternative: a
   * third moment would need another field.
   */
  or?: string
  /**
   * Prose for the player, in full sentences, about what the enemy does or what happens to the
   * unit. It carries conditions that have no field of their own, such as distances, line of sight
   * and the step of an attack: The Blade Splits needs six or more models, and only this text says
   * so. Where a condition has a field as well, both must agree. Bastion of Fire says "without
   * vehicles" here and bans the Vehicle type through its fragment, so a change to one calls for a
   * change to the other.
   */
  trigger: string
  /**
   * Prose for what the player then does, including the dice and checks. The price and the limit of
   * use belong in fields instead: the effect of Guns of the Conqueror doesn't mention its cost of
   * 3, and Warpshield has costOnPass without a word about it here. Exact the Price is the
   * exception, as its further points are optional and the text asks the player to keep count of
   * them. Distances use the inch mark, so texts with them stand in single quotes, and an
   * apostrophe in such a text has to be escaped.
   */
  effect: string
  /** Rules, traits or types that allow a unit to make the reaction. */
  carriedBy?: string[]
}

/** The advanced reaction of a Legion, which its rite gives. */
const legion = (id: ListId, row: ReactionRow): ReactionRow => ({ ...row, legionGate: [id] })

/** A reaction for Solar Auxilia regiments with this designation. It replaces their reaction `inPlaceOf`. */
const regiment = (designation: string, inPlaceOf: string, row: ReactionRow): ReactionRow => ({
  ...row,
  legionGate: ['solar-auxilia'],
  designation,
  inPlaceOf,
})

/**
 * A piece of a sentence for the triggers below, so it has no full stop and reads on from "at",
 * "of" or "for". The trigger of Dutiful Endurance becomes "An enemy shoots at Solar Auxilia
 * infantry that isn't Bulky; in step 3." It is treated as a singular, as in "most of it in cover",
 * so a plural wording would break the grammar of some rows. The text filters nothing. Each row
 * that uses it also spreads ON_FOOT, which holds the same condition as data, and the two have to
 * change together.
 */
const LIGHT_FOOT = "Solar Auxilia infantry that isn't Bulky"
/**
 * The data side of LIGHT_FOOT: a gate for the Infantry type and a ban on Bulky. Rows spread it
 * before their own fields, so a modelGate written later in the same row would replace this list,
 * not add to it. Undying Fanaticism takes Bulky infantry too, and therefore writes its own
 * modelGate and leaves this fragment out. The spread copies the two fields but not the arrays
 * behind them, so all these rows share the same two lists; changing one in place would change it
 * for every one of them.
 */
const ON_FOOT = { modelGate: ['Infantry'], modelBan: ['Bulky'] }
/**
 * A ban without a gate, for rules that name what is left out and not who may react. Don't spread
 * it together with ON_FOOT: both set modelBan, and the later spread wins. { ...ON_FOOT,
 * ...NO_VEHICLES } would end with modelBan ['Vehicle'], so Bulky infantry would no longer be
 * banned. A row that needs both has to write out one list with the two names. As with the other
 * fragments, the array is shared by all rows that spread it and must not be changed in place.
 */
const NO_VEHICLES = { modelBan: ['Vehicle'] }
/**
 * Spread into every row of the questoris-familia list. It doesn't replace the gate of that list:
 * legion() sets legionGate, and this adds modelGate, so Stomp ends up with legionGate
 * ['questoris-familia'] and modelGate ['Knight'] side by side. Rallying Cry, Rad Purge and
 * Valorous End narrow it further with a subFactionGate of their own. A new Knight reaction needs
 * both the helper and this fragment, since neither one brings the field of the other.
 */
const KNIGHTS = { modelGate: ['Knight'] }

/**
 * The key is the reaction's name and also its identity: regiment rows point to it through
 * inPlaceOf, with exact spelling, the exclamation mark included. Chosen Ground names "Fire
 * Support!", so renaming that key without its replacements would leave them pointing at nothing,
 * and the compiler wouldn't notice, as both are plain strings. For the same reason a lookup with
 * an unknown name is typed as a row but gives undefined. Helpers write their gates after the row's
 * fields, so a legionGate inside a row passed to legion() or regiment() would be overwritten.
 */
export const REACTIONS: Record<string, ReactionRow> = {
  Reposition: {
    kind: 'core',
    when: 'movement/move',
    trigger: 'An enemy unit ends its move within 12" of the unit, and in its sight.',
    effect: 'Once the enemy has finished, each model of the unit can move as many inches as its Initiative.',
  },
  Evade: {
    when: 'assault/charge',
    carriedBy: ['Light', 'Cavalry'],
    trigger: 'An enemy charges a unit of Light models or cavalry; after the volleys.',
    effect:
      "Each model can move as many inches as its Initiative, and must end in coherency. If the enemy couldn't reach anybody even with his best roll, his charge has failed.",
  },
  'Automated Fire': {
    cost: 0,
    when: 'movement/move',
    carriedBy: ['Automated Fire Protocols'],
    trigger: 'An enemy unit ends a move within 48" of the unit.',
    effect: 'The unit shoots at that enemy.',
  },
  'Combat Air Patrol': {
    when: 'movement/reserves',
    carriedBy: ['Interceptor'],
    flyerAllowed: true,
    trigger:
      'An enemy unit arrives from Aerial Reserves while a unit with the Interceptor trait waits in yours.',
    effect:
      'Once the enemy has moved, and before anybody gets out, set the unit up at any table edge and move it straight ahead, up to its Movement. It shoots at that enemy and goes back to Aerial Reserves.',
  },
  'Medic!': {
    when: 'shooting/attack',
    carriedBy: ['Medic'],
    // Units with this rule can make the reaction, too: the Inductii of the Iron Hands.
    source: 'Forbidden Augmentations',
    trigger:
      'An enemy shoots at a unit with a medic and has rolled its hits and wounds; in step 9 of his attack.',
    effect:
      'Before casualties are removed, make one Recovery Test for each model with an unsaved wound. Models with the Medic Special Rule get none.',
  },
  'Shieldwall!': {
    when: 'shooting/attack',
    or: 'assault/charge',
    carriedBy: ['Shield'],
    trigger: 'An enemy shoots at the unit or charges it, and most of its models have the Shield trait.',
    effect: 'All models of the unit have 1 more Toughness until the phase ends.',
  },
  Smokescreen: {
    when: 'shooting/attack',
    carriedBy: ['Smokescreen'],
    trigger: 'An enemy shoots at the unit, and most of its models have the Smokescreen trait.',
    effect: 'The unit has Shrouded (5+) against all shooting in this phase.',
  },
  Dispersal: {
    when: 'shooting/attack',
    carriedBy: ['Dispersal Field'],
    trigger: 'An enemy shoots at the model and has named his weapons.',
    effect: 'Pick one fire group of that attack, as it comes up: each of its hits does 1 damage.',
  },
  'Concealed Ambush': {
    source: 'Interdiction Cadres prime advantage',
    when: 'movement/move',
    trigger: 'An enemy unit ends its move while a unit with Concealed Positions is in your Reserves.',
    effect:
      'Set the unit up. Its first model stands within 6" of that enemy, the others within 6" of the first and in coherency. All stay 5" away from every enemy, 1" from table edges and impassable terrain, and outside the enemy\'s deployment zone; models without room are lost. The unit then shoots at that enemy with snap shots, or makes a Disordered Charge.',
  },
  'Bypass Cogitator': {
    zoneMortalis: true,
    when: 'movement/move',
    trigger:
      'An enemy unit ends its move more than 8" away from your model with the Battlesmith Special Rule.',
    effect:
      'Pick as many doorways as the value of Battlesmith and make an Intelligence Check for each. Passed: an open one closes, a closed one opens. No enemy may be within 8" of the reacting unit.',
  },
  'Take Cover': {
    zoneMortalis: true,
    when: 'shooting/attack',
    trigger: 'An enemy picks the unit as the target of his shooting.',
    effect:
      'Roll a die: each model can move up to that many inches. The unit then has Shrouded (6+) until the attack is over, and the enemy checks again whether he can shoot at it.',
  },

  // The Legions
  'Vengeance of the First Legion': legion('dark-angels', {
    oncePerBattle: true,
    when: 'assault/fight',
    trigger: 'The last initiative step of a combat with a unit of Dark Angels is over.',
    effect:
      "Before anybody piles in, the whole combat is fought a second time. Combat Resolution points of the first time are lost, except those of challenges. The unit's weapons with the Sword of the Order trait have Shred (6+).",
  }),
  'Perfect Counter': legion('emperors-children', {
    oncePerBattle: true,
    when: 'assault/charge',
    trigger: "An enemy has set up his charge at a unit of the Emperor's Children; at the end of step 3.",
    effect:
      "Make a charge roll for the unit. If it reaches the enemy, it charges him: the unit has all benefits of a charge, and he has none. If it doesn't, his charge goes on.",
  }),
  'Twisted Desire': legion('emperors-children', {
    when: 'assault/charge',
    trigger: "An enemy declares a charge at a unit of the Emperor's Children; at the end of step 2.",
    effect: 'The unit is Stupefied, and has Feel No Pain (5+) until the phase ends.',
  }),
  'Bitter Fury': legion('iron-warriors', {
    oncePerBattle: true,
    when: 'shooting/attack',
    trigger: 'An enemy shoots at a unit of Iron Warriors; in step 3.',
    effect:
      'Before casualties are removed, the whole unit shoots back, the fallen included. Its weapons have 1 more Firepower and Overload (1), or an Overload value higher by 1.',
  }),
  'Chasing the Wind': legion('white-scars', {
    when: 'movement/move',
    trigger: 'An enemy unit ends its move within 12" of a unit of White Scars, and in its sight.',
    effect: "The unit makes a normal move. It can't Rush.",
  }),
  'Bestial Savagery': legion('space-wolves', {
    oncePerBattle: true,
    when: 'shooting/attack',
    trigger: 'An enemy shoots at a unit of Space Wolves; in step 3.',
    effect:
      'The unit has Feel No Pain (5+) in this phase. After the attack it makes a Set-up Move towards that enemy. If it touches him, it counts as having charged in the next Assault phase, and passes its checks of this Morale sub-phase as if it had rolled two 1s.',
  }),
  'Bastion of Fire': legion('imperial-fists', {
    ...NO_VEHICLES,
    oncePerBattle: true,
    when: 'movement/move',
    trigger:
      'An enemy unit ends its move within 10" of a unit of Imperial Fists without vehicles that sees it and can shoot at it.',
    effect: 'The unit shoots at that enemy.',
  }),
  'Better Part of Valour': legion('night-lords', {
    when: 'assault/charge',
    trigger: 'An enemy charges a unit of Night Lords; in step 4.',
    effect: "The unit falls back at once, but isn't Routed.",
  }),
  'Wrath of Angels': legion('blood-angels', {
    oncePerBattle: true,
    when: 'shooting/attack',
    trigger: 'An enemy shoots at a unit of Blood Angels; in step 4.',
    effect:
      'After the attack the unit moves straight at that enemy, as far as it can without coming within 1" of any enemy. If it ends within 6" of him, the Morale sub-phase brings a Cool Check for him: if he fails it, he is Pinned.',
  }),
  'Spite of the Gorgon': legion('iron-hands', {
    oncePerBattle: true,
    when: 'assault/charge',
    trigger: 'An enemy charges a unit of Iron Hands; at the start of step 3.',
    effect:
      'The unit shoots at him with any ranged weapons and its full Ballistic Skill. They have 1 more Firepower and Overload (1), or an Overload value higher by 1. It makes no volley afterwards.',
  }),
  'Brutal Tide': legion('world-eaters', {
    ...NO_VEHICLES,
    oncePerBattle: true,
    when: 'shooting/attack',
    trigger: 'An enemy shoots at a unit of World Eaters without vehicles; in step 4.',
    effect:
      'The unit has Eternal Warrior (1) in this phase. After the attack make a charge roll for it: if it reaches that enemy, it charges him with all benefits. If not, it stays where it is.',
  }),
  'Furious Charge': legion('world-eaters', {
    when: 'assault/charge',
    trigger: 'An enemy charges a unit of World Eaters, and volleys have cost models; at the end of step 4.',
    effect:
      'The unit is Lost to the Nails. Make a charge roll for it: if it reaches the enemy, it charges him with all benefits. If not, his charge goes on.',
  }),
  'Retribution Strike': legion('ultramarines', {
    oncePerBattle: true,
    when: 'shooting/attack',
    trigger: 'An enemy shoots at a unit of Ultramarines; in step 3.',
    effect:
      'Another unit of Ultramarines that sees that enemy and can react shoots at him, before the casualties of his attack are removed.',
  }),
  'Barbaran Endurance': legion('death-guard', {
    ...NO_VEHICLES,
    oncePerBattle: true,
    when: 'shooting/attack',
    trigger: 'An enemy shoots at a unit of the Death Guard without vehicles; in step 4.',
    effect:
      'The unit loses all its tactical statuses. Until the phase ends it has Feel No Pain (5+) and passes all Cool Checks and Leadership Checks.',
  }),
  'Fortress of the Mind': legion('thousand-sons', {
    ...NO_VEHICLES,
    oncePerBattle: true,
    when: 'shooting/attack',
    trigger: 'An enemy shoots at a unit of the Thousand Sons without vehicles; in step 4.',
    effect:
      'Make a Willpower Check for the unit. Passed: it has an invulnerable save of 3+ against this attack. Failed: the save is 5+, and after the attack both units suffer a Warp Rupture.',
  }),
  'Warrior Pride': legion('sons-of-horus', {
    when: 'assault/challenge',
    trigger: 'An enemy issues a challenge in a combat with a unit of the Sons of Horus.',
    effect:
      'If everybody in the unit who could accept has a higher Weapon Skill on the profile than the challenger, you can refuse without anybody being Disgraced. The Challenge sub-phase then ends.',
  }),
  'Glorious Martyrdom': legion('word-bearers', {
    oncePerBattle: true,
    when: 'shooting/attack',
    trigger: 'An enemy shoots at a unit of Word Bearers; in step 5.',
    effect:
      'Pick one model of the unit. All wounds of the present fire group go to it; once it falls, the rest of that group is lost.',
  }),
  'Selfless Burden': legion('salamanders', {
    ...NO_VEHICLES,
    oncePerBattle: true,
    when: 'assault/charge',
    trigger: 'An enemy charges a unit of Salamanders without vehicles; at the start of step 3.',
    effect:
      'The unit has 1 more Weapon Skill, Strength and Attacks until the phase ends. In the next Statuses sub-phase roll a die for each of its models: each 1 costs the unit a wound with damage 1 and no AP, which can be saved.',
  }),
  'Shadow Veil': legion('raven-guard', {
    ...NO_VEHICLES,
    oncePerBattle: true,
    when: 'shooting/attack',
    trigger: 'An enemy shoots at a unit of the Raven Guard without vehicles.',
    effect:
      "Each model can move as many inches as its Initiative. If the enemy then sees or reaches nobody, his unit can't pick another target in this phase. The unit has Shrouded (5+) until the phase ends.",
  }),
  'Smoke and Mirrors': legion('alpha-legion', {
    when: 'shooting/attack',
    trigger: 'An enemy shoots at a unit of the Alpha Legion; in step 3.',
    effect: 'His weapons with the Precision Special Rule only have it on a 6 to hit in this attack.',
  }),
  'Exact the Price': legion('shattered-legions', {
    oncePerBattle: true,
    when: 'assault/charge',
    trigger: "An enemy's charge at a unit of the Shattered Legions has succeeded; at the end of step 5.",
    effect:
      'The unit has 1 more Toughness until the phase ends. You can spend a second point: then it also has 1 more Attacks against that enemy. And a third one: then 1 more Strength as well. Only the first point is taken off here: mind the others yourself.',
  }),

  // Reactions of Skitarii, Custodes, Knights, Assassins and single characters
  'Marshal Effect': legion('skitarii-conclaves', {
    oncePerBattle: true,
    when: 'any/any',
    trigger: 'A Battle-Pilgrym Marshal loses his last wound.',
    effect:
      'In the End phase, pick an Ordinatus of a Skitarii unit. He gains the Command sub-type, +1 Weapon Skill, Attacks and Leadership, and Icon of Authority for one of his melee weapons.',
  }),
  'The Blade Splits': legion('legio-custodes', {
    modelGate: ['The Sodality'],
    oncePerBattle: true,
    when: 'movement/move',
    trigger:
      'An enemy unit ends its move within 12" of a unit of six or more models of The Sodality, and in its sight.',
    effect:
      'Three or more of its models move up to their Initiative in inches, out of coherency with the rest, and form a unit of their own from then on, for victory points too, except for Last Man Standing. At least three must stay behind. All of them have reacted in this turn.',
  }),
  Stomp: legion('questoris-familia', {
    ...KNIGHTS,
    when: 'movement/move',
    trigger: 'A unit of infantry, cavalry or Automata ends its move within 8" of a Knight, and in its sight.',
    effect:
      'The Knight moves up to its Initiative in inches straight at that unit. Then place a 3" marker touching it, over nobody else: the unit takes a hit for each of its models under the marker, with AP 3, damage 2 and as much Strength as the Knight has Hull Points on its profile.',
  }),
  'Joust!': legion('questoris-familia', {
    ...KNIGHTS,
    when: 'assault/charge',
    trigger: 'An enemy within 12" of a Knight charges somebody else; at the end of step 3.',
    effect:
      "Make a charge roll for the Knight. If it reaches the enemy, it charges him: the Knight has all benefits of a charge, and he has none. If it doesn't, his charge goes on.",
  }),
  'Rotate Ion Shields': legion('questoris-familia', {
    ...KNIGHTS,
    cost: 0,
    when: 'shooting/attack',
    trigger: 'An enemy shoots at a Knight; in step 3.',
    effect:
      'Its invulnerable save on the front is better by 1 against this attack, and worse by 1 against all later shooting of this turn.',
  }),
  'Rallying Cry': legion('questoris-familia', {
    ...KNIGHTS,
    subFactionGate: 'Questoris Imperialis',
    oncePerBattle: true,
    when: 'end/victory',
    trigger: 'The enemy scores victory points in his End phase.',
    effect: 'Make one repair test for each of your Knights.',
  }),
  'Rad Purge': legion('questoris-familia', {
    ...KNIGHTS,
    subFactionGate: 'Questoris Mechanicum',
    when: 'assault/fight',
    trigger: 'A Knight is in a combat; at the end of step 5.',
    effect:
      'Each enemy unit that touches the Knight takes a hit for each of its models that fight it: Strength 2, AP 5, damage 1, with Phage (T) and Poisoned (2+). That ends the round, and the fallen count for Combat Resolution.',
  }),
  'Valorous End': legion('questoris-familia', {
    ...KNIGHTS,
    subFactionGate: 'Questoris Mendicant',
    when: 'shooting/attack',
    or: 'assault/fight',
    trigger: "A Knight loses its last Hull Point in the enemy's turn.",
    effect: 'It explodes as its Explodes Special Rule says, as if you had rolled a 6, and is removed.',
  }),
  'Tactical Displacement': {
    carriedBy: ['Divisio Assassinorum'],
    when: 'shooting/attack',
    trigger: 'An enemy shoots at an assassin; in step 3.',
    effect:
      'The assassin moves up to as many inches as its Intelligence, not within 1" of an enemy. If the attacker then doesn\'t see or reach it, he may pick another target.',
  },
  Auspectre: {
    source: 'Vanus Infocyte Assassin',
    cost: 0,
    oncePerBattle: true,
    when: 'movement/reserves',
    trigger: 'An enemy unit is to arrive from Aerial Reserves.',
    effect:
      'The enemy names its combat assignment. Make an Intelligence Check: if it is passed, you place the unit on any table edge that the assignment allows. The enemy can pivot it before it moves.',
  },
  'Signum Shunt': {
    source: 'Vanus Infocyte Assassin',
    cost: 0,
    oncePerBattle: true,
    when: 'movement/reserves',
    trigger: 'An enemy unit arrives from Reserves within 12" of the assassin, and in its sight.',
    effect: 'Make an Intelligence Check. Passed: that unit is Suppressed or Pinned, as you like.',
  },
  'Guns of the Conqueror': {
    source: 'Lotara Sarrin',
    cost: 3,
    when: 'movement/move',
    trigger: 'An enemy unit ends its move within 24" of her unit, and in its sight.',
    effect:
      'Her ship shoots at that unit with the profile Guns of the Conqueror. The roll to hit always fails.',
  },

  // Solar Auxilia
  'Fire Support!': legion('solar-auxilia', {
    ...ON_FOOT,
    when: 'shooting/attack',
    trigger: `An enemy shoots at ${LIGHT_FOOT}; in step 3.`,
    effect:
      'Each model can move as many inches as its Initiative, ending in coherency and not within 1" of an enemy. If the enemy then sees or reaches nobody, his unit can\'t pick another target in this phase. Then one of your Solar Auxilia models within 12" of the unit shoots at him with a Barrage weapon, unseen if need be; a vehicle may pivot first. Its unit has reacted, too.',
  }),
  'Fix Bayonets!': legion('solar-auxilia', {
    ...NO_VEHICLES,
    when: 'assault/charge',
    trigger: "An enemy's charge at a Solar Auxilia unit has succeeded; at the end of step 5.",
    effect:
      'Each model with a Bayonet weapon fights that enemy with it at once, as in an initiative step of its own. The fallen count for Combat Resolution.',
  }),
  'Form Ranks!': legion('solar-auxilia', {
    ...ON_FOOT,
    when: 'movement/move',
    trigger: `An enemy unit ends its move within 12" of ${LIGHT_FOOT}, and in its sight.`,
    effect:
      'Each model can move as many inches as its Initiative. If everybody then touches two others of the unit, it has an invulnerable save of 5+ against shooting until the turn ends.',
  }),
  "Butcher's Due": regiment('Nagrakal Thraexii', 'Fire Support!', {
    when: 'assault/resolution',
    trigger:
      'An enemy disengages or falls back from a combat, in sight of a Solar Auxilia unit outside combat.',
    effect: 'The unit shoots at him.',
  }),
  'Bring It Down!': regiment('Calibanite Jaegers', 'Fix Bayonets!', {
    when: 'assault/charge',
    trigger:
      "An enemy's charge at a Solar Auxilia unit has succeeded, and he has Walkers, Automata, Malefic models or somebody with Bulky (3) or more.",
    effect:
      'Each model with a Detonation weapon fights that enemy with it at once, as in an initiative step of its own, whoever he is. The fallen count for Combat Resolution.',
  }),
  'Cerebral Augments': regiment('Medusan Chainshroud', 'Evade', {
    ...ON_FOOT,
    when: 'shooting/morale',
    or: 'assault/resolution',
    trigger: `A failed Leadership Check would rout ${LIGHT_FOOT}.`,
    effect:
      "The unit isn't Routed. It takes D3 wounds that only invulnerable saves and Damage Mitigation Tests can stop.",
  }),
  'Chosen Ground': regiment('Chogorian Limitanei', 'Fire Support!', {
    ...ON_FOOT,
    cost: 0,
    oncePerBattle: true,
    when: 'assault/resolution',
    trigger: `A Panic check fails for ${LIGHT_FOOT} within 3" of an objective.`,
    effect: "The unit isn't Routed. It has to Hold in the aftermath of the combat.",
  }),
  'Combat Haze': regiment('Nostraman Damnatil', 'Fix Bayonets!', {
    ...ON_FOOT,
    when: 'shooting/morale',
    trigger: `A failed Leadership Check would rout ${LIGHT_FOOT}.`,
    effect:
      "The unit isn't Routed. From now on it has the Heedless Special Rule and Impact (A), but neither Line nor the trait of its Tercio.",
  }),
  'Combined Arms': regiment('Ultramar High Guard', 'Reposition', {
    when: 'assault/charge',
    trigger: 'An enemy charges any of your units, within 12" of a Solar Auxilia unit that sees him.',
    effect: 'That unit shoots at him. If it causes an unsaved wound, his charge is a Disordered Charge.',
  }),
  'Counter-assault': regiment('Saiphan Elevatii', 'Reposition', {
    ...ON_FOOT,
    when: 'movement/move',
    trigger: `An enemy unit ends its move within 6" of ${LIGHT_FOOT}, and in its sight.`,
    effect:
      'Make a charge roll for the unit. If it reaches that enemy, it charges him with all benefits. If not, it stays where it is, without a check.',
  }),
  "Warmaster's Spite": regiment('Cthonian Headhunters', 'Form Ranks!', {
    when: 'movement/rout',
    trigger: 'An enemy unit is to fall back, within 18" of a Solar Auxilia unit that sees it.',
    effect:
      'The unit moves straight at that enemy, without a Rush. Then your other Solar Auxilia units within 12" of him can move their Initiative in inches towards him, not within 1" of any enemy; they have reacted as well. Only then he falls back.',
  }),
  Displacement: regiment('Therion Velites', 'Form Ranks!', {
    ...ON_FOOT,
    when: 'assault/charge',
    trigger: `An enemy charges ${LIGHT_FOOT}; at the start of step 4.`,
    effect:
      'Each model can move as many inches as its Initiative, ending in coherency and not within 1" of an enemy. Then the unit makes its volley, for which all its ranged weapons have the Assault trait.',
  }),
  Diversion: regiment('Sparatoi Vindicta', 'Form Ranks!', {
    ...ON_FOOT,
    when: 'shooting/attack',
    trigger: `An enemy shoots at one of your units, within 12" of ${LIGHT_FOOT} that he sees and that is in range of all his weapons.`,
    effect:
      'The enemy makes a Cool Check. Passed: he goes on, but with snap shots. Failed: he has to shoot at the infantry.',
  }),
  'Dutiful Endurance': regiment('Proximan Sacramentii', 'Evade', {
    ...ON_FOOT,
    when: 'shooting/attack',
    trigger: `An enemy shoots at ${LIGHT_FOOT}; in step 3.`,
    effect: 'The unit has Feel No Pain (5+) until the phase ends. After the attack it is Pinned.',
  }),
  "Hunter's Strike": regiment('Fenrisian Kaerls', 'Fire Support!', {
    ...ON_FOOT,
    cost: 0,
    oncePerBattle: true,
    when: 'movement/reserves',
    trigger: `An enemy unit arrives from Reserves, in sight of ${LIGHT_FOOT}.`,
    effect:
      'The infantry moves straight at that enemy, without a Rush. Then make a charge roll for it: if it reaches him, it charges him with all benefits. If not, it stays there, without a check.',
  }),
  Outlast: regiment('Barbaran Ambaxtoi', 'Reposition', {
    ...ON_FOOT,
    when: 'shooting/attack',
    trigger: `An enemy's shooting has cost ${LIGHT_FOOT} so many models that a Panic check is due.`,
    effect: "The check isn't made. The unit shoots at any enemy that it sees, with snap shots.",
  }),
  'Psy-shock': regiment('Prosperine Spireguard', 'Form Ranks!', {
    ...ON_FOOT,
    when: 'shooting/attack',
    trigger: `An enemy's shooting has cost ${LIGHT_FOOT} so many models that a Panic check is due.`,
    effect: 'First the unit suffers a Warp Rupture, then the enemy who shot at it.',
  }),
  Redouble: regiment('Archite Palatines', 'Fire Support!', {
    ...ON_FOOT,
    when: 'shooting/morale',
    trigger: `A Cool or Leadership Check against a status is passed for ${LIGHT_FOOT}.`,
    effect:
      'The unit makes a normal move, without a Rush. Then your other Solar Auxilia units within 12", vehicles excepted, can move their Initiative in inches, not within 1" of an enemy; they have reacted as well.',
  }),
  'Steadfast Bulwark': regiment('Inwit Phalangites', 'Reposition', {
    ...ON_FOOT,
    when: 'shooting/attack',
    trigger: `An enemy shoots at ${LIGHT_FOOT}, most of it in cover.`,
    effect: 'The unit has 1 more Toughness until the phase ends, but no more than 4.',
  }),
  'Undying Fanaticism': regiment('Colchisian Torquatii', 'Evade', {
    modelGate: ['Infantry'],
    when: 'assault/fight',
    trigger: 'The last model of a Solar Auxilia infantry unit falls in a combat.',
    effect:
      'Before it is removed it fights at once, with as many attacks as there are enemies left in the combat. The fallen count for Combat Resolution.',
  }),
  'Weather the Storm': regiment('Seleucid Thorakites', 'Evade', {
    modelGate: ['Infantry', 'Cavalry'],
    when: 'shooting/morale',
    trigger:
      'A failed check would make a Solar Auxilia unit of infantry or cavalry Pinned, Stunned or Suppressed. Not out of coherency.',
    effect: "The unit doesn't gain that status.",
  }),

  // Reactions of daemons
  Battlelust: {
    sourceUnits: ['Ascendant Lord of Slaanesh', 'Herald of Slaanesh', 'Keeper of Secrets'],
    when: 'shooting/attack',
    trigger:
      'An enemy has shot at the unit, and its casualties are removed; in step 11, once a turn. Not against weapons with the Disintegrator trait alone.',
    effect:
      'Roll a die: each model can move up to that many inches. The unit has 1 more Initiative until your next player turn ends.',
  },
  'Infernal Mitosis': {
    carriedBy: ['Infernal Mitosis'],
    when: 'shooting/attack',
    trigger:
      'An enemy shoots at a unit most of whose models have this rule; in step 9. Not against weapons with the Disintegrator trait alone.',
    effect:
      'Once casualties are removed, place two Blue Horrors for each Pink Horror that fell: in coherency with a model that was there before, and not within 1" of an enemy. Who finds no room is destroyed.',
  },

  // Reactions of Psykers
  'Force Barrier': {
    discipline: 'Telekinesis',
    when: 'shooting/attack',
    or: 'assault/charge',
    trigger: 'An enemy shoots at the unit of a Telekine, or charges it.',
    effect:
      'Make a Manifestation Check. Passed: the unit has Shrouded (3+) against shooting and volleys until the sub-phase ends. Without the barrier, only the Telekine has Shrouded (4+).',
  },
  Resurrection: {
    discipline: 'Thaumaturgy',
    source: 'Davinite Lodge Priest',
    when: 'shooting/attack',
    trigger: "An enemy's shooting is to cost the unit of a Thaumaturge models; in step 11.",
    effect:
      'Make a Manifestation Check. Passed: pick one fallen model with Wounds and roll a die. On a 4+ it is back in its unit, with all its Wounds. Perils of the Warp come after that.',
  },
  'Seal the Veil': {
    discipline: 'Anathemata',
    source: 'Burning Lore',
    allegiance: 'loyalist',
    when: 'assault/charge',
    trigger:
      'An enemy unit with Malefic models charges the unit of this Psyker, a Loyalist; at the start of step 3.',
    effect:
      'The enemy makes a Resistance Check. Failed: his Set-up Move is 1" at most, and his charge roll drops the highest die in place of the lowest.',
  },
  Warpshield: {
    discipline: 'Fateweaving',
    costOnPass: true,
    when: 'shooting/attack',
    trigger: 'An enemy shoots at the unit of a Psyker with Fateweaving; at the start of step 3.',
    effect: 'Make a Manifestation Check. Passed: the unit has Shrouded (5+) until the sub-phase ends.',
  },
  Stormwrought: {
    discipline: 'Runecasting',
    when: 'shooting/attack',
    trigger: 'An enemy shoots at a unit of Space Wolves with a Caster of Runes; in step 3.',
    effect:
      'Make a Manifestation Check. Passed: all shots at the unit are snap shots until the sub-phase ends.',
  },
  'Kine Shield': {
    discipline: 'Raptora',
    costOnPass: true,
    when: 'shooting/attack',
    trigger: 'An enemy shoots at a unit of the Thousand Sons with a model of the Raptora; in step 3.',
    effect: 'Make a Manifestation Check. Passed: the unit has Shrouded (4+) until the sub-phase ends.',
  },
  Stoneform: {
    discipline: 'Pavoni',
    costOnPass: true,
    when: 'shooting/attack',
    trigger: 'An enemy shoots at a unit of the Thousand Sons with a model of the Pavoni; in step 3.',
    effect: 'Make a Manifestation Check. Passed: the unit has 2 more Toughness until the sub-phase ends.',
  },
  Bladeweaving: {
    source: 'Khenetai Occult Cabal',
    costOnPass: true,
    when: 'assault/charge',
    trigger: 'An enemy charges the unit of a model of the Khenetai; at the start of step 4.',
    effect:
      'Make a Manifestation Check. Passed: the unit has an invulnerable save of 5+ until the Fight sub-phase ends.',
  },
}
