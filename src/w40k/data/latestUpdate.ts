import { lookupTable } from '@/basics/lookupTable'
import latest from './latestUpdate.json'

/** What the publisher's latest update changed. The tables beside this file are written by tools/game-data. */

/** The publisher's documents; their names go through `tg`. */
export const UPDATE_DOCS = {
  mfm: 'Munitorum Field Manual',
  pack: 'Faction Pack',
  ppu: 'Printed Product Updates',
  companion: 'Event Companion',
} as const

export type RuleChangeKind =
  'army-rule' | 'detachment-rule' | 'enhancement' | 'stratagem' | 'datasheet' | 'faq' | 'base'

export interface RuleChange {
  kind: RuleChangeKind
  name: string
  detachment?: string
  unitId?: string
  /** The change in our own words. */
  text: string
}

export interface UpdateSection {
  factionId: string
  docs: { doc: keyof typeof UPDATE_DOCS; version: string }[]
  lead?: string
  /** Other factions on whose datasheets the rule changes stand too. */
  alsoFor?: string[]
  rules: RuleChange[]
}

export interface LatestUpdate {
  /** As printed: "22 July 2026", or the month and year alone. */
  date: string
  factions: UpdateSection[]
}

/** Without a last copy the price applies to every further one. */
export type CopiesRange = readonly [first: number, last: number | null]

export interface PriceRow {
  /** The size of the unit. */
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

/** What the points document changed for one faction. */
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

export const LATEST_UPDATE = latest as LatestUpdate

let prices: Readonly<Record<string, PriceChanges | undefined>> | undefined

/** The long table is read when a page first asks for it. */
export function priceChangesOf(factionId: string): PriceChanges | undefined {
  prices ??= lookupTable(Object.entries(require('./latestPrices.json')))
  return prices[factionId]
}
