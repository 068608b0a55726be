import type { Datasheet } from '@/data/records'

/** A unit's Toughness on its card and in its list, and what raised it. */
export interface ToughnessReading {
  printed: number
  built: number
  sources: string[]
}

/** The first number of a printed characteristic; 0 without one. */
export const toughnessOf = (printed: string): number => Number(/\d+/.exec(printed)?.[0] ?? 0)

/** The highest Toughness of the unit's own profiles; those with a `ref` are shown for reference only. */
export const printedToughness = (datasheet: Datasheet | undefined): number =>
  Math.max(
    0,
    ...(datasheet?.statlines ?? [])
      .filter((profile) => !profile.ref)
      .map((profile) => toughnessOf(profile.T)),
  )
