import { norm } from '@/basics/names'
import type { RosterUnit } from '../records'

/** What a Crusade reads from the cards and the keywords of its units. */

interface Counted {
  honours?: { points?: number }[]
  scars?: unknown[]
}

/** What the honours of the units are worth, less one for each scar. */
export const forceCrusadePoints = (units: readonly Pick<RosterUnit, 'crusade'>[]): number =>
  units.reduce((sum, { crusade }) => {
    const { honours = [], scars = [] } = (crusade ?? {}) as Counted
    return honours.reduce((points, honour) => points + (honour.points ?? 0), sum - scars.length)
  }, 0)

const BLESSINGS: readonly [gap: number, blessings: number][] = [
  [20, 4],
  [10, 2],
  [5, 1],
]

/** The Crusade Blessings that a gap in Crusade points is worth. */
export const blessingsFor = (gap: number): number =>
  BLESSINGS.find(([from]) => Math.abs(gap) >= from)?.[1] ?? 0

type Keywords = readonly string[] | undefined

const hasAny = (keywords: Keywords, wanted: readonly string[]): boolean =>
  keywords?.some((keyword) => wanted.includes(norm(keyword))) ?? false

export const isCharacterKeywords = (keywords: Keywords): boolean => hasAny(keywords, ['character'])
export const isTitanic = (keywords: Keywords): boolean => hasAny(keywords, ['titanic'])
export const neverGainsXp = (keywords: Keywords): boolean =>
  hasAny(keywords, ['epic hero', 'fortification', 'swarm'])
