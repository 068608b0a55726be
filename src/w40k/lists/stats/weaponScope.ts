/*
 * Decides whether a weapon falls within the scope of a rule. Conditions that are left out set no
 * limit, and those given must all hold.
 */
import { foldName, norm } from '@/basics/names'
import type { WeaponProfile, WeaponScope } from '@/w40k/data/records'

/**
 * Needs spaces on both sides, so a hyphen inside a name does not split it.
 */
export const PROFILE_SEPARATOR = /\s+[–-]\s+/

/** The same key for all profiles of a weapon, in singular and plural. */
const nameKey = (name: string): string =>
  foldName(name.replace(/^➤\s*/, '').split(PROFILE_SEPARATOR)[0] ?? '').replace(/s$/, '')

/** A weapon with "Sustained Hits D3" also counts as having "Sustained Hits". */
function carries(weapon: WeaponProfile, keyword: string): boolean {
  const wanted = norm(keyword)
  return weapon.keywords.some((printed) => {
    const own = norm(printed)
    // The wanted keyword may itself have a value: “Sustained Hits 2” is not met by “Sustained Hits
    // 3”.
    return own === wanted || (own.startsWith(wanted) && /^\s+d?\d/.test(own.slice(wanted.length)))
  })
}

export function weaponMatches(scope: WeaponScope | undefined, weapon: WeaponProfile): boolean {
  if (!scope) return true
  const { kind, damageEquals, keywords, names, nameIncludes, withoutKeywords } = scope
  const name = norm(weapon.name)
  // One fitting name is enough, but every keyword is required. An empty `names` matches no weapon,
  // unlike an absent one.
  return (
    (!kind || weapon.kind === kind) &&
    (damageEquals === undefined || (weapon.d ?? '') === `${damageEquals}`) &&
    (keywords ?? []).every((keyword) => carries(weapon, keyword)) &&
    (names?.some((other) => nameKey(other) === nameKey(weapon.name)) ?? true) &&
    (nameIncludes?.some((part) => name.includes(norm(part))) ?? true) &&
    !withoutKeywords?.some((keyword) => carries(weapon, keyword))
  )
}
