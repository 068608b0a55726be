/*
 * Holds the skill table and turns stored skill strings into names and back. A stored string is
 * either the id of a table row or the prefix "custom:" followed by a typed name. Typed names are
 * matched loosely against the table, so that a known skill is stored by its id and keeps its
 * summary; other names are kept as typed. Migration sends old custom entries through the same
 * matching, and running it again changes nothing.
 */
import { lettersAndDigitsOf } from '@/basics/names'
import { trk } from '@/i18n/tr'

// The skills of fighters and vehicles, in sets such as Agility. Skill names stay in English in every language.

export const SKILL_SETS = [
  { id: 'agility', name: trk('Agility') },
  { id: 'brawn', name: trk('Brawn') },
  { id: 'combat', name: trk('Combat') },
  { id: 'cunning', name: trk('Cunning') },
  { id: 'savant', name: trk('Savant') },
  { id: 'shooting', name: trk('Shooting') },
  { id: 'inherent', name: trk('Inherent') },
] as const

/**
 * The union comes from SKILL_SETS through its "as const", so a new set there is accepted by setOf
 * at once, and a misspelt one doesn't compile.
 */
type SkillSet = (typeof SKILL_SETS)[number]['id']

export interface NecroSkill {
  /**
   * Fighters are stored with this id, and INHERENT_SKILLS in fighters.ts names some ids as plain
   * strings. If an id is changed, entries with the old one lose their summary and show the bare
   * id.
   */
  id: string
  name: string
  set: SkillSet
  /** Who can have the skill: fighters only, walkers as well, or all vehicles too. */
  users: 'fighters' | 'walkers' | 'vehicles'
  summary: string
}

/** A row: id, name, users, summary. */
type Row = [string, string, NecroSkill['users'], string]

/**
 * Gives every row of a group the same set, so that the rows needn't repeat it. Id, name and
 * summary are all strings, so the compiler doesn't notice if two of them are swapped in a row;
 * only a wrong value for users is caught.
 */
const setOf = (set: SkillSet, rows: readonly Row[]): NecroSkill[] =>
  rows.map(([id, name, users, summary]) => ({ id, name, set, users, summary }))

/** Most summaries haven't been compared with the rules yet: see unverified.md. */
export const NECRO_SKILLS: readonly NecroSkill[] = [
  ...setOf('agility', [
    ['spring-up', 'Spring Up', 'fighters', trk('Quickly back on its feet as it activates.')],
    ['dodge', 'Dodge', 'vehicles', trk('May dodge when it is attacked.')],
    ['sprint', 'Sprint', 'walkers', trk('A Dash moves Movement plus twice Initiative.')],
    ['catfall', 'Catfall', 'walkers', trk('Falls and jumps down like a cat.')],
    ['mighty-leap', 'Mighty Leap', 'walkers', trk('Leaps further as it moves.')],
    ['clamber', 'Clamber', 'fighters', trk('Climbs at full speed.')],
  ]),
  ...setOf('brawn', [
    ['nerves-of-steel', 'Nerves of Steel', 'vehicles', trk('Keeps its nerve when it is attacked.')],
    [
      'bulging-biceps',
      'Bulging Biceps',
      'fighters',
      trk('Strong enough to handle large weapons with ease, in shooting and in a fight.'),
    ],
    ['fearsome', 'Fearsome', 'vehicles', trk('Enemies need courage to attack it.')],
    ['bull-charge', 'Bull Charge', 'vehicles', trk('Its charge hits harder.')],
    ['unstoppable', 'Unstoppable', 'vehicles', trk('Shakes off what holds it back as it activates.')],
    ['iron-jaw', 'Iron Jaw', 'vehicles', trk('Can take a blow when it is attacked.')],
  ]),
  ...setOf('combat', [
    [
      'two-weapon-fighter',
      'Two Weapon Fighter',
      'walkers',
      trk('Gets more out of a second weapon in a fight.'),
    ],
    ['rain-of-blows', 'Rain of Blows', 'walkers', trk('Strikes more often in a fight.')],
    ['combat-master', 'Combat Master', 'walkers', trk('Has the upper hand in a fight.')],
    ['heavy-blows', 'Heavy Blows', 'fighters', trk('Strikes harder in a fight.')],
    ['headbutt', 'Headbutt', 'fighters', trk('May add a headbutt in a fight.')],
    [
      'berserker',
      'Berserker',
      'walkers',
      trk('Fights in a rage, which counts both as it activates and in a fight.'),
    ],
  ]),
  ...setOf('cunning', [
    [
      'overwatch',
      'Overwatch',
      'vehicles',
      trk('May hold back as it activates, and shoot while an enemy acts.'),
    ],
    ['infiltrate', 'Infiltrate', 'fighters', trk('Has a way of its own to set up before the battle.')],
    ['lie-low', 'Lie Low', 'fighters', trk('Harder to hit when it is attacked.')],
    ['counter-attack', 'Counter-Attack', 'walkers', trk('May strike back at an enemy that attacks it.')],
    ['cut-throat', 'Cut-throat', 'fighters', trk('Makes short work of an enemy in a fight.')],
    ['backstab', 'Backstab', 'fighters', trk('Strikes an enemy in the back in a fight.')],
  ]),
  ...setOf('savant', [
    ['medicate', 'Medicate', 'fighters', trk('Helps an injured friend better as it activates.')],
    ['iron-will', 'Iron Will', 'vehicles', trk('Steadies the gang in the End phase.')],
    ['munitioneer', 'Munitioneer', 'fighters', trk('Sees to ammunition as it activates.')],
    ['mentor', 'Mentor', 'fighters', trk('Passes on its experience after the battle.')],
    ['connected', 'Connected', 'vehicles', trk('Has connections that help the gang after the battle.')],
    ['fast-reload', 'Fast Reload', 'vehicles', trk('Reloads more quickly.')],
  ]),
  ...setOf('shooting', [
    ['fast-shot', 'Fast Shot', 'vehicles', trk('Shoots more quickly.')],
    ['hip-shooting', 'Hip Shooting', 'fighters', trk('Shoots from the hip.')],
    ['precision-shot', 'Precision Shot', 'vehicles', trk('Places its shots where they count.')],
    ['marksman', 'Marksman', 'vehicles', trk('Picks its target well when it shoots.')],
    ['sharpshooter', 'Sharpshooter', 'vehicles', trk('Shoots with a sure eye.')],
    ['gunfighter', 'Gunfighter', 'fighters', trk('At home in a shoot-out.')],
  ]),
  ...setOf('inherent', [
    [
      'inspiring',
      'Inspiring',
      'fighters',
      trk('Every Leader and Champion: Group Activation is a free action for it.'),
    ],
    ['juggernaut', 'Juggernaut', 'fighters', trk('Every Brute: hard to stop when it is attacked.')],
    [
      'hit-and-run',
      'Hit & Run',
      'fighters',
      trk('Only for fighters whose gang list names it: strikes in a fight, then slips away.'),
    ],
  ]),
]

/**
 * Ids have to be unique across all sets, not just within one: with a duplicate, the later row
 * would replace the earlier one here.
 */
const BY_ID = new Map(NECRO_SKILLS.map((skill) => [skill.id, skill]))

/**
 * Gives undefined for custom skills as well as for unknown ids, so callers need a fallback, as
 * skillName has.
 */
export const skillById = (id: string): NecroSkill | undefined => BY_ID.get(id)

/**
 * Marks a stored string as a typed name instead of an id. No id in the table may begin with it,
 * and changing it would make custom skills already stored look like unknown ids.
 */
const CUSTOM = 'custom:'

/**
 * The form in which two names are compared. Dropping the word "and" lets a typed "Hit and Run"
 * match "Hit & Run", whose "&" is neither a letter nor a digit. The word boundaries keep "and"
 * inside a longer word, and only the first separate "and" is removed. Both sides of a comparison
 * have to go through this function.
 */
const nameKey = (name: string): string => lettersAndDigitsOf(name.replace(/\band\b/i, ''))

/** The stored entry for a skill whose name was typed: the id of a skill in the table, else a custom skill. */
export const skillForTypedName = (name: string): string =>
  NECRO_SKILLS.find((skill) => nameKey(skill.name) === nameKey(name))?.id ?? CUSTOM + name

/**
 * Looks only at the prefix; it doesn't check whether the name after it is in the table.
 */
export const isCustomSkill = (id: string): boolean => id.startsWith(CUSTOM)

/**
 * The name to show for a stored entry: "custom:Foo" gives "Foo", "hip-shooting" gives "Hip
 * Shooting", and an id that isn't in the table is returned unchanged. For custom entries it
 * exactly undoes the prefixing in skillForTypedName, which migratedSkill relies on to get the
 * typed name back.
 */
export const skillName = (id: string): string =>
  isCustomSkill(id) ? id.slice(CUSTOM.length) : (skillById(id)?.name ?? id)

/** Updates a stored skill: earlier versions of the app didn't look up typed names in the table. */
export const migratedSkill = (id: string): string =>
  isCustomSkill(id) ? skillForTypedName(skillName(id)) : id
