/*
 * Lists what can befall a fighter in a battle and decides when a gang may bottle out. Both tables
 * are declared `as const`, so the types below take their ids straight from the entries. Adding,
 * renaming or removing an entry therefore changes those types, and code that names an old id stops
 * compiling.
 */
import { trk } from '@/i18n/tr'

// Statuses and conditions of a fighter in a battle.

export const BATTLE_STATUSES = [
  { id: 'active', name: trk('Active'), short: trk('ACT'), text: trk('No restriction.') },
  {
    id: 'engaged',
    name: trk('Engaged'),
    short: trk('ENG'),
    text: trk('In base contact with an enemy: may only Fight or Retreat.'),
  },
  {
    id: 'suppressed',
    name: trk('Suppressed'),
    short: trk('SUP'),
    text: trk(
      'Only shooting Suppresses. An activation begun Suppressed has one action instead of two and ends the status; Suppressed during its own activation, it keeps its actions and stays Suppressed.',
    ),
  },
  {
    id: 'seriously-injured',
    name: trk('Seriously Injured'),
    short: trk('SI'),
    text: trk(
      'Crawl, tend wounds or escape only; shots at it take -1 to hit. An activation begun Seriously Injured ends with a Recovery test, Out of Action if an enemy is within 1".',
    ),
  },
  {
    id: 'ooa',
    name: trk('Out of Action'),
    short: trk('OOA'),
    text: trk('Removed from the battle: roll for a Lasting Injury after it.'),
  },
] as const

/**
 * A union of literal ids, 'active' | 'engaged' and so on. Without `as const` on the table it would
 * widen to plain string.
 */
export type FighterBattleStatus = (typeof BATTLE_STATUSES)[number]['id']

/** Conditions that a fighter can have besides its status, even several at once. */
export const BATTLE_CONDITIONS = [
  { id: 'injured', name: trk('Injured'), text: trk('At 0 Wounds: its skills do nothing.') },
  {
    id: 'webbed',
    name: trk('Webbed'),
    text: trk(
      'It cannot move and has -1 to hit; passing a Strength test at the end of any activation frees it.',
    ),
  },
  { id: 'insane', name: trk('Insane'), text: trk('Rolls on the Insanity table as it activates.') },
  {
    id: 'frenzy',
    name: trk('Frenzy'),
    text: trk('+1 Attack; must Charge or Engage an enemy in range.'),
  },
  {
    id: 'intoxicated',
    name: trk('Intoxicated'),
    text: trk('Weapon and Ballistic Skill worse, Cool better.'),
  },
] as const

export type FighterBattleCondition = (typeof BATTLE_CONDITIONS)[number]['id']

/** How many of a crew have to be Out of Action before the gang may bottle out. */
export const voluntaryBottleAt = (crewSize: number): number => Math.ceil(crewSize / 3)

/**
 * The check for an empty crew is needed because its threshold is ceil(0 / 3) = 0, which 0 fallen
 * fighters would already reach. A crew of 7 has a threshold of ceil(7 / 3) = 3, so 2 fallen are
 * too few.
 */
export const mayBottleOut = (crewSize: number, fallen: number): boolean =>
  crewSize > 0 && fallen >= voluntaryBottleAt(crewSize)
