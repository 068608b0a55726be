/*
 * Supplies the psychic powers and cybertheurgic rites of the battle rules as short English texts.
 * The powers are written as a table with their names as keys. When the module loads, the table is
 * flattened into a list: a power gets one entry for its discipline and one for each name in
 * `units`, and `parsePhaseWindow` turns its `when` into a window. The rites need no such step and
 * are written as a finished array. Both sets of texts are put together from shared constants while
 * the module loads, so a constant has to stand above the table that uses it.
 */
import type { HH3BattleRules, HH3PsychicPower } from '@/hh3/data/records'
import { parsePhaseWindow } from './reactions.ts'

/**
 * A power before it is expanded. `name` is left out because the table's key supplies it, and
 * `window` because it is worked out from `when`, which joins two parts with a slash, as in
 * "assault/charge" or "any/any". `when` and `units` don't reach the finished power. The remaining
 * fields, such as `kind` and `effect`, are copied unchanged into each entry that the row produces.
 */
interface Row extends Omit<HH3PsychicPower, 'name' | 'window'> {
  when: string
  /** Units that have the power by one of their rules, and upgrades that give it. */
  units?: string[]
}

/**
 * Stands before the result of a power that the enemy can resist. It ends with a colon, so the text
 * after it goes on in lower case and tells what happens if the check fails: "Failed: it loses all
 * statuses and falls back." The rows that use it also set `kind` to "curse". The text and the
 * field aren't linked, so a new curse needs both.
 */
const CURSE = 'The enemy makes a Resistance Check. Failed:'
/**
 * The counterpart for powers that take effect when your own check is passed. The target and the
 * conditions go before it, and the result after it in lower case. Rows that use it leave `kind`
 * unset.
 */
const BLESSING = 'Make a Manifestation Check. Passed:'

/**
 * The key is the power's name, so a power stands here once, however many units have it. "Breach
 * the Veil" becomes three entries: one under Anathemata, one under Zardu Layak and one under
 * Burning Lore. A power that belongs to just one unit has that unit as its `discipline` and no
 * `units`, as "Soul Binding" does, and becomes a single entry. The finished list follows the order
 * of the rows, with a row's discipline before its units.
 */
const ROWS: Record<string, Row> = {
  'Biomantic Rage': {
    discipline: 'Biomancy',
    units: ['Calas Typhon'],
    when: 'assault/charge',
    effect: `When a unit of yours charges, with the Psyker in it or within 18" and in sight; before the volleys. ${BLESSING} the unit makes no volley, but has 2 more Strength and Toughness until the phase ends.`,
  },
  'Breach the Veil': {
    discipline: 'Anathemata',
    allegiance: 'traitor',
    units: ['Zardu Layak', 'Burning Lore'],
    when: 'movement/reserves',
    effect: `Traitors only, at the start of the sub-phase. ${BLESSING} one unit of a Daemonic Manifestation Detachment of the Psyker's army arrives without a roll.`,
  },
  'Call of the Wind': {
    discipline: 'Stormcalling',
    when: 'movement/move',
    effect: `When the Psyker's unit is to move. Pick a unit of White Scars within 12" and in sight, or this one; not in combat, not Routed, no vehicles. ${BLESSING} each of its models adds its Initiative to its Movement in this phase, but the unit can't Rush.`,
  },
  Beguile: {
    discipline: 'Enraptura',
    kind: 'curse',
    when: 'any/any',
    effect: `Pick an enemy unit within 18" and in sight; without Willpower it counts as 8. ${CURSE} it can't react to units that serve Slaanesh until the player turn ends. Passed with a double, the Psyker's unit suffers Perils of the Warp.`,
  },
  Clarity: {
    discipline: 'Athanaean',
    when: 'start/effects',
    effect: `Pick a unit of the Thousand Sons within 18" and in sight. ${BLESSING} it loses one tactical status.`,
  },
  'Dark Channelling': {
    discipline: 'Diabolism',
    when: 'assault/fight',
    effect: `At the start of the sub-phase, pick a unit of Word Bearers within 12" and in sight. ${BLESSING} it has Aflame (1) and Feel No Pain (6+) until the phase ends.`,
  },
  'Fated Shots': {
    discipline: 'Corvidae',
    units: ['Ammitara Occult Intercession Cabal'],
    when: 'shooting/attack',
    effect: `When the Psyker's unit shoots, if it is all Thousand Sons. ${BLESSING} its ranged weapons have Rending (5+) for this attack; Blast weapons don't.`,
  },
  'Paths of Consequence': {
    discipline: 'Corvidae',
    units: ['Ammitara Occult Intercession Cabal'],
    kind: 'curse',
    when: 'start/effects',
    effect: `Pick an enemy unit within 18" and in sight. ${CURSE} it has 2 less Movement until your next turn, and takes a Dangerous Terrain Test for each model when it first moves in a phase.`,
  },
  "Foresight's Blessing": {
    discipline: 'Divination',
    units: ['Numerologist Cabal'],
    when: 'shooting/attack',
    effect: `When a unit of yours shoots, with the Psyker in it or within 18" and in sight. ${BLESSING} it has Precision (5+) for this attack.`,
  },
  'Inferno Shield': {
    discipline: 'Pyrae',
    when: 'assault/fight',
    effect: `When the Psyker's unit is in a combat and the weapons are named, if it is all Thousand Sons. ${BLESSING} after each initiative step, every enemy unit that hit it in that step takes D6 hits of Strength 4, with no AP and damage 1.`,
  },
  'Machine Empathy': {
    discipline: 'Osiraean',
    when: 'start/effects',
    effect: `Pick a model of the Psyker's unit. ${BLESSING} it regains a lost Wound.`,
  },
  Psychometry: {
    discipline: 'Osiraean',
    when: 'shooting/attack',
    effect: `When the Psyker's unit shoots. ${BLESSING} the Overload values of its weapons are lower by 1 for this attack; at 0 nothing overloads.`,
  },
  Metamorphise: {
    discipline: 'Fateweaving',
    kind: 'curse',
    when: 'shooting/attack',
    effect: `Pick an enemy unit within 15" and in sight, no vehicles. Add to the roll what the Psyker's Willpower is above that of the unit, or take off what it is below; without Willpower it counts as 12. ${CURSE} roll a die. On a 1 it is Pinned, on a 2 or 3 Stunned, on a 4 or more Suppressed.`,
  },
  'Mind-Burst': {
    discipline: 'Telepathy',
    units: ['Numerologist Cabal'],
    kind: 'curse',
    when: 'movement/move',
    effect: `When the Psyker's unit is to move. Pick an enemy unit within 18" and in sight; not in combat, no vehicles. ${CURSE} it loses all statuses and falls back. Then it makes a Leadership Check that nothing changes, or is Routed. Either way, the Psyker's unit doesn't move in this phase.`,
  },
  'Mindsong of Blades': {
    discipline: 'Khenetai Occult Cabal',
    when: 'assault/fight',
    effect: `When the unit is in a combat, before weapons are named. ${BLESSING} its paired Achea force swords have Precision (5+) until the sub-phase ends.`,
  },
  Phasewarp: {
    discipline: 'Fateweaving',
    when: 'shooting/attack',
    effect: `Pick a piece of medium or heavy area terrain, up to 10" across; if there is none, a point in a larger one. ${BLESSING} that terrain, or all within 5" of the point, doesn't block the line of sight until the enemy's next Shooting phase ends.`,
  },
  'Soul Binding': {
    discipline: 'Zardu Layak',
    kind: 'curse',
    when: 'assault/fight',
    effect: `When he is in a combat, before weapons are named. Pick an enemy unit there. ${CURSE} you control one of its models with Willpower 7 or less until the final pile-in.`,
  },
  Tranquillity: {
    discipline: 'Thaumaturgy',
    kind: 'curse',
    when: 'start/effects',
    effect: `Pick an enemy unit with a Psyker, within 18" and in sight. ${CURSE} until your next turn it has 2 less Willpower for psychic powers and reactions, and its Psychic weapons hit with 1 less Strength.`,
  },
  'Ætheric Guidance': {
    discipline: 'Unattuned Practitioners',
    when: 'shooting/attack',
    effect: `When the unit shoots, if it is all Thousand Sons. ${BLESSING} its ranged weapons have Breaching (6+) for this attack; Blast weapons don't.`,
  },
}

/** If a unit always has a power, the power is listed under the unit's name. */
export const POWERS: HH3PsychicPower[] = Object.entries(ROWS).flatMap(
  ([name, { when, units = [], discipline, ...row }]) =>
    [discipline, ...units].map((each) => ({
      name,
      discipline: each,
      window: parsePhaseWindow(when),
      ...row,
    })),
)

/**
 * The end of a rite that gives friendly models a status of the player's choice. `names` goes into
 * the sentence as it is, so the caller writes the commas and the "or": "Fortify or Guide" gives
 * "its models have Fortify or Guide, as you choose". It starts in lower case because it follows a
 * colon. "Programming Interrupt" spells these words out instead, since its rule about reactions
 * has to come before the sentence about Feedback.
 */
const BOOST = (names: string) =>
  `its models have ${names}, as you choose, until your next Start phase. Then the unit suffers Cybertheurgic Feedback.`

/**
 * The kinds of unit that "Overcharge Reactors" and "Cogitator Purge" can pick. It has no
 * punctuation at its end, so that the first can go on with a comma and further limits, and the
 * second with a colon. "Programming Interrupt" can't use it, because its own list has no Walkers.
 */
const MACHINES = 'made up of Automata, Walkers, vehicles or Cybertheurgists'

/**
 * The type is taken from the field of the battle rules that holds the rites. Each `NonNullable`
 * removes the undefined that an optional field brings, first for `cybertheurgy` and then for
 * `rites`. An effect starts with difficulty and range, then names the units that can be picked,
 * and tells after a colon what happens to them. Difficulty and range exist only as words in that
 * text, not as fields, so a change to either is made in the string.
 */
export const CYBERTHEURGIC_RITES: NonNullable<NonNullable<HH3BattleRules['cybertheurgy']>['rites']> = [
  {
    name: 'Overcharge Reactors',
    effect: `Difficulty 2, range 12". A friendly unit outside combat ${MACHINES}, neither Super-heavy nor Knights: ${BOOST('Quicken, Fortify or Guide')}`,
  },
  {
    name: 'Cogitator Purge',
    effect: `Difficulty 3, range 12". An enemy unit outside combat ${MACHINES}: it loses all cybertheurgic statuses. If it had one, it suffers Cybertheurgic Feedback; if it had more, with 2 wounds for each model.`,
  },
  {
    name: 'Chastise the Machine Spirit',
    effect:
      'Difficulty 4, range 18". An enemy unit outside combat, without Paragons or Super-heavy models: it is Stunned or Suppressed, as you choose. If the rite fails, your own unit suffers Cybertheurgic Feedback.',
  },
  {
    name: 'Deactivate Limiters',
    effect: `Difficulty 3, range 24". A friendly unit of Reductor models outside combat: ${BOOST('Quicken, Fortify or Guide')}`,
  },
  {
    name: 'Flesh-knit Protocols',
    effect: `Difficulty 2, range 12". A friendly unit of Lacrymaerta models outside combat: ${BOOST('Quicken or Fortify')}`,
  },
  {
    name: 'Fury of Ages',
    effect: `Difficulty 2, range 6". A friendly unit of Myrmidax models, in combat or not: ${BOOST('Fortify or Guide')}`,
  },
  {
    name: 'Omega Protocols',
    effect:
      'Difficulty 4, range 12". A friendly unit of Lacrymaerta models in combat, with a cybertheurgic status: it loses all of these and suffers Cybertheurgic Feedback. For each model that this kills, every other unit in the combat, friend or foe, takes two hits of Strength 6, AP 5, damage 1. The dead don\'t count for Combat Resolution.',
  },
  {
    name: 'Programming Interrupt',
    effect: `Difficulty 4, range 18". A friendly unit outside combat made up of Automata, vehicles or Cybertheurgists, neither Super-heavy nor Knights: its models have Quicken, Fortify or Guide, as you choose, until your next Start phase. A reaction of the unit in the enemy's turn costs that status in place of a point. When the status ends, the unit suffers Cybertheurgic Feedback.`,
  },
  {
    name: 'Scrap-code Infection',
    effect:
      'Difficulty 3, range 18". An enemy unit outside combat with a cybertheurgic status other than Null: it has Null until its next Statuses sub-phase, and then suffers Cybertheurgic Feedback, unless Null has gone by its own effect before.',
  },
  {
    name: 'Unseal the Portal',
    effect:
      'Difficulty 3, range 6". A building, a fortification or a single vehicle outside combat: its passengers make an emergency disembarkation, and it suffers Cybertheurgic Feedback.',
  },
  {
    name: 'Ætheric Amplification',
    effect: `Difficulty 2, range 6". A friendly unit of Malefic models, in combat or not: ${BOOST('Quicken, Fortify or Guide')}`,
  },
]
