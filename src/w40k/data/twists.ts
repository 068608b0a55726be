import { norm } from '@/basics/names'
import type { TurnKind } from '@/datasheets/turns'
import { trk } from '@/i18n/tr'
import type { WeaponKind, WeaponProfile } from '@/w40k/data/records'
import type { PhaseId } from './phases'

/** An optional rule of one battle, for both players. Battles store its name, and its texts are shown through `tg`. */
export interface Twist {
  name: string
  text: string
  /** Advice on when to choose the twist. */
  note: string
  reminders?: TwistReminder[]
  /** Shown with the map of the battlefield. */
  terrainNote?: string
  weaponEffects?: { kind?: WeaponKind; keywords?: string[]; maxRange?: number }[]
  /** Keywords that every unit gains if the twist applies to it. */
  grantsKeywords?: string[]
  /** The twist applies only to units with all these keywords. */
  unitKeywords?: string[]
  /** The players exchange their primary missions, or share one. */
  affectsPrimary?: 'swap' | 'mirror'
}

export interface TwistReminder {
  phase: PhaseId
  /** Text of the reminder. Defaults to the twist's own text. */
  text?: string
  timing?: 'start' | 'end'
  turn?: TurnKind
}

export const TWISTS: readonly Twist[] = [
  {
    name: 'Nowhere to Hide',
    text: 'Terrain features lose the Solid rule: line of sight can be drawn through any gap in them.',
    note: trk('Shooting gets far deadlier: a wall with a hole in it hides nobody.'),
    reminders: [
      {
        phase: 'shooting',
        text: 'Terrain features are not Solid: line of sight can be drawn through any gap in them.',
      },
    ],
    terrainNote:
      'Nowhere to Hide: terrain features on this map are NOT Solid: line of sight can be drawn through any gap in them.',
  },
  {
    name: 'Night Fighting',
    text: 'Units are not visible to enemy units more than 18" away, and weapons with [INDIRECT FIRE] cannot target units more than 18" away.',
    weaponEffects: [{ kind: 'ranged', maxRange: 18 }],
    note: trk('A good pick when you don’t have a full battlefield’s worth of terrain.'),
    reminders: [
      {
        phase: 'shooting',
        text: 'Check the range before selecting targets: a unit is not visible beyond 18", and [Indirect Fire] cannot target beyond 18" either.',
      },
    ],
  },
  {
    name: 'Ruinscape',
    text: 'While a model makes a Normal or Advance move, it has the MOBILE keyword.',
    grantsKeywords: ['Mobile'],
    note: trk('Keeps the game flowing on crowded tables and with many large models.'),
    reminders: [
      {
        phase: 'movement',
        text: 'Models have MOBILE for the duration of any Normal or Advance move they make.',
      },
    ],
    terrainNote:
      'Ruinscape: models have MOBILE while making a Normal or Advance move, so this terrain does not slow them.',
  },
  {
    name: 'Mirrored World',
    text: 'Both players replace their primary mission card with the same one of the five mirrored missions, which they agree on or roll for.',
    affectsPrimary: 'mirror',
    note: trk('Both players chase one primary mission, and the tracker scores it for both.'),
  },
  {
    name: 'Scrambled Communications',
    text: 'The players exchange their primary mission cards.',
    affectsPrimary: 'swap',
    note: trk('The tracker swaps the two primary missions for you automatically.'),
  },
  {
    name: 'Martial Pride',
    text: 'A BATTLELINE unit can start an action in a turn in which it Advanced, and can shoot in a turn in which it started an action.',
    unitKeywords: ['Battleline'],
    note: trk('Made with Incursion-scale battles in mind.'),
    reminders: [
      { phase: 'movement', text: 'A BATTLELINE unit that Advances can still start an action this turn.' },
      { phase: 'shooting', text: 'A BATTLELINE unit that started an action this turn can still shoot.' },
    ],
  },
]

export const twistByName = (name: string | undefined): Twist | undefined =>
  TWISTS.find((twist) => twist.name === name)

const oneOf = <T>(list: readonly T[]): T => list[Math.floor(Math.random() * list.length)] as T

export const drawTwist = (): string => oneOf(TWISTS).name

/** The missions that Mirrored World can give, in the order of the dice results. */
export const MIRRORED_MISSIONS = [
  'Battlefield Dominance',
  'Meatgrinder',
  'Outmanoeuvre',
  'Gather Intel',
  'Sabotage',
] as const

/** Like a D6 that is re-rolled on a 6: each mission has the same chance. */
export const rollMirroredMission = (): string => oneOf(MIRRORED_MISSIONS)

/** The missions to play. `shared` is the one that Mirrored World gives both players. */
export function applyTwistToMissions(
  twist: string | undefined,
  shared: string | undefined,
  myMission: string,
  oppMission: string,
): { myMission: string; oppMission: string } {
  const change = twistByName(twist)?.affectsPrimary
  if (change === 'swap') return { myMission: oppMission, oppMission: myMission }
  if (change === 'mirror' && shared) return { myMission: shared, oppMission: shared }
  return { myMission, oppMission }
}

function hasAll(keywords: readonly string[], wanted: readonly string[] = []): boolean {
  const own = new Set(keywords.map(norm))
  return wanted.every((keyword) => own.has(norm(keyword)))
}

/** Whether the twist affects units with these keywords. Twists that change the primary missions affect no unit. */
export const twistAppliesToUnit = (twist: Twist | undefined, keywords: readonly string[]): boolean =>
  twist !== undefined && !twist.affectsPrimary && hasAll(keywords, twist.unitKeywords)

/** The weapon's range under the twist, if the twist changes it. */
export function twistWeaponChange(
  twist: Twist | undefined,
  weapon: Pick<WeaponProfile, 'kind' | 'keywords' | 'range'>,
): string | undefined {
  let range: string | undefined
  for (const { kind, keywords, maxRange } of twist?.weaponEffects ?? []) {
    if ((kind && kind !== weapon.kind) || !hasAll(weapon.keywords, keywords)) continue
    const inches = Number.parseInt(range ?? weapon.range, 10)
    if (maxRange !== undefined && inches > maxRange) range = `${maxRange}"`
  }
  return range
}
