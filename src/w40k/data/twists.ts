import { norm } from '@/basics/names'
import type { WeaponKind, WeaponProfile } from '@/w40k/data/records'

/** An optional rule of one battle, for both players. Battles keep it by name. */
export interface Twist {
  name: string
  text: string
  weaponEffects?: { kind?: WeaponKind; keywords?: string[]; maxRange?: number }[]
  /** What every unit gains that the twist applies to. */
  grantsKeywords?: string[]
  /** Applies only to units with all of them. */
  unitKeywords?: string[]
  /** The players exchange their primary missions, or share one. */
  affectsPrimary?: 'swap' | 'mirror'
}

export const TWISTS: readonly Twist[] = [
  {
    name: 'Nowhere to Hide',
    text: 'Terrain features lose the Solid rule: line of sight can be drawn through any gap in them.',
  },
  {
    name: 'Night Fighting',
    text: 'Units are not visible to enemy units more than 18" away, and weapons with [INDIRECT FIRE] cannot target units more than 18" away.',
    weaponEffects: [{ kind: 'ranged', maxRange: 18 }],
  },
  {
    name: 'Ruinscape',
    text: 'While a model makes a Normal or Advance move, it has the MOBILE keyword.',
    grantsKeywords: ['Mobile'],
  },
  {
    name: 'Mirrored World',
    text: 'Both players replace their primary mission card with the same one of the five mirrored missions, which they agree on or roll for.',
    affectsPrimary: 'mirror',
  },
  {
    name: 'Scrambled Communications',
    text: 'The players exchange their primary mission cards.',
    affectsPrimary: 'swap',
  },
  {
    name: 'Martial Pride',
    text: 'A BATTLELINE unit can start an action in a turn in which it Advanced, and can shoot in a turn in which it started an action.',
    unitKeywords: ['Battleline'],
  },
]

export const twistByName = (name: string | undefined): Twist | undefined =>
  TWISTS.find((twist) => twist.name === name)

function hasAll(keywords: readonly string[], wanted: readonly string[] = []): boolean {
  const own = new Set(keywords.map(norm))
  return wanted.every((keyword) => own.has(norm(keyword)))
}

/** A twist of the primary missions changes no unit. */
export const twistAppliesToUnit = (twist: Twist | undefined, keywords: readonly string[]): boolean =>
  twist !== undefined && !twist.affectsPrimary && hasAll(keywords, twist.unitKeywords)

/** The range that the weapon has under the twist, where that is another. */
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
