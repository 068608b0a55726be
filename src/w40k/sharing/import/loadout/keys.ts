import { wordsWithoutPunctuation } from '@/basics/names'

const MODE = /\s*[-–]\s*(?:standard|supercharge|strike|sweep|shooting|melee|profile)\b.*$/

/** The key by which names of wargear are compared. */
export const weaponKey = (text: string): string =>
  wordsWithoutPunctuation(
    text
      .toLowerCase()
      .replace(/^[\s•▪◦·‣➤▶►-]+/, '')
      .replace(MODE, '')
      .replace(/\band 1 (?=\S)/g, 'and '),
  )

/** The key of a weapon regardless of plurals, the same for "2 lascannons" and "2x Lascannon". */
export const singularKey = (text: string): string => weaponKey(text).replace(/(\d)x\b|s\b/g, '$1')

const PROFILE = /\s[-–—]\s/

export const isProfileName = (text: string): boolean => PROFILE.test(text)

/** The key of a weapon without its profile, the same for all its profiles. */
export const bareWeaponKey = (text: string): string => weaponKey(text.trim().split(PROFILE)[0] ?? '')

/** Splits names at "and": "Lascannon and flamer", "2 lascannons & 2 flamers". */
export const partsJoinedByAnd = (text: string): string[] =>
  text.split(/\s(?:and|&)\s/i).map((part) => part.trim())

/** Removes the number from "2 bolt pistols" or "Bolt pistol x2". */
export const withoutNumber = (text: string): string => text.replace(/^\d+\s?[x×]?\s+|\s+[x×]\s?\d+$/gi, '')
