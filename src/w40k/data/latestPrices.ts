import { lookupTable } from '@/basics/lookupTable'
import latest from './latestPrices.json'

// Price changes in the publisher's latest points document. The file is large, so only the pages that show it load it.

/** The copies of a unit in one army that a price applies to; if `last` is null, all copies from `first` on. */
export type CopiesRange = readonly [first: number, last: number | null]

export interface PriceRow {
  /** Number of models in the unit. */
  models: number
  copies: CopiesRange
  points: number
}

export interface UnitPriceChange {
  name: string
  unitId?: string
  was: PriceRow[]
  now: PriceRow[]
  formerly?: string
}

/** Price changes for one faction. */
export interface PriceChanges {
  units?: UnitPriceChange[]
  newUnits?: { name: string; unitId?: string; now: PriceRow[] }[]
  goneUnits?: { name: string }[]
  newDetachments?: { name: string }[]
  goneDetachments?: { name: string }[]
  detachments?: {
    name: string
    dp?: [was: number, now: number]
    dispositions?: [was: string[], now: string[]]
  }[]
  enhancements?: { detachment: string; name: string; points: [was: number, now: number] }[]
}

let prices: Readonly<Record<string, PriceChanges | undefined>> | undefined

export function priceChangesOf(factionId: string): PriceChanges | undefined {
  prices ??= lookupTable(Object.entries(latest as unknown as Record<string, PriceChanges>))
  return prices[factionId]
}
