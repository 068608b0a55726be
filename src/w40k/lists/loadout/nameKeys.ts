import { lowerKey } from '@/basics/names'
import type { WeaponOption } from '@/w40k/data/records'

/** Folds each text only once: the same names come up all the time while lists are priced and drawn. */
export function remembered(fold: (text: string) => string): (text: string) => string {
  const known = new Map<string, string>()
  return (text) => {
    let key = known.get(text)
    if (key === undefined) {
      key = fold(text)
      known.set(text, key)
    }
    return key
  }
}

export const optKey = (option: Pick<WeaponOption, 'key' | 'name'>): string => option.key ?? option.name

/** The key of a priced item. */
export const costKey = remembered(lowerKey)

/** The key by which weapons are counted. Neither the profile nor a plural tells two weapons apart. */
export const weaponKey = remembered((text) =>
  lowerKey(text.replace(/^➤\s*/, '').replace(/\s[–-]\s[\s\S]*$/, '')).replace(/s$/, ''),
)

/** The key of one profile of a carried weapon. */
export const displayWeaponKey = remembered((text) =>
  lowerKey(
    text
      .replace(/^[➤»]\s*/, '')
      .replace(/`/g, "'")
      .replace(/\s*&\s*/g, ' and ')
      .replace(/[-–—_]/g, ' ')
      .replace(/^the\s+/i, ''),
  ),
)

/** The key that all profiles of a carried weapon share. */
export const displayWeaponBase = remembered((text) => displayWeaponKey(text.replace(/\s[–—-]\s[\s\S]*$/, '')))

export const carriedBaseKey = (text: string): string => `base:${displayWeaponBase(text)}`

/** The key of an item that an option requires or excludes. */
export const reqKey = remembered(lowerKey)

/** The key by which the model names of a saved loadout are found again. */
export const foldModelName = remembered((text) =>
  lowerKey(text.replace(/\s*\[legends\]$/i, '').replace(/(^|[^a-z0-9_])w\/\s*/gi, '$1with ')),
)
