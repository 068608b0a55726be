import { memoizeText } from '@/basics/memoize'
import { lowerKey } from '@/basics/names'
import type { WeaponOption } from '@/w40k/data/records'

export const optKey = (option: Pick<WeaponOption, 'key' | 'name'>): string => option.key ?? option.name

/** The key for looking up an item's price by its name. */
export const costKey = memoizeText(lowerKey)

/** The key by which weapons are counted. It ignores the profile and the plural. */
export const weaponKey = memoizeText((text) =>
  lowerKey(text.replace(/^➤\s*/, '').replace(/\s[–-]\s[\s\S]*$/, '')).replace(/s$/, ''),
)

/** The key of one profile of a carried weapon. */
export const displayWeaponKey = memoizeText((text) =>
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
export const displayWeaponBase = memoizeText((text) =>
  displayWeaponKey(text.replace(/\s[–—-]\s[\s\S]*$/, '')),
)

export const carriedBaseKey = (text: string): string => `base:${displayWeaponBase(text)}`

/** The key of an item that an option requires or excludes. */
export const reqKey = memoizeText(lowerKey)

/** The key that matches model names in saved loadouts to the current ones. */
export const foldModelName = memoizeText((text) =>
  lowerKey(text.replace(/\s*\[legends\]$/i, '').replace(/(^|[^a-z0-9_])w\/\s*/gi, '$1with ')),
)
