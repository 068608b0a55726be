import { remember } from '@/basics/remember'
import { defaultDp } from './loadout/points'
import { asRecord, type Fields } from './readers'
import type { Roster } from './records'
import { migrateRosterToBook } from './upkeep'

/** The one door for lists from the device's store and from the cloud. */

/** Whether every screen can show the record. */
export const showable = (record: Fields): boolean =>
  typeof record.id === 'string' &&
  Array.isArray(record.units) &&
  record.units.every((unit) => asRecord(unit)) &&
  Array.isArray(record.detachmentNames)

/** Gives what lists had not yet when they were saved; the same record when nothing is missing. */
function completed(record: Fields): Fields {
  const missing: Partial<Roster> = {}
  const { detachmentNames, detachmentName, dpLimit, pointsLimit } = record
  if (!Array.isArray(detachmentNames))
    missing.detachmentNames = typeof detachmentName === 'string' && detachmentName ? [detachmentName] : []
  if (typeof dpLimit !== 'number')
    missing.dpLimit = defaultDp(typeof pointsLimit === 'number' ? pointsLimit : 2000)
  return Object.keys(missing).length ? { ...record, ...missing } : record
}

/** The list, brought up to the present game data; nothing for what is no list. */
export function readRoster(value: unknown): Roster | undefined {
  const record = asRecord(value)
  const whole = record && completed(record)
  if (!whole || !showable(whole)) return undefined
  const roster = whole as unknown as Roster
  try {
    return migrateRosterToBook(roster)
  } catch (error) {
    console.warn(`The list ${roster.id} stays as it was saved`, error)
    return roster
  }
}

export interface SavedShelf {
  rosters: Roster[]
  /** True when the text holds something that `rosters` don't. */
  needsSideCopy: boolean
  /** True when the text says the same as `rosters`. */
  current: boolean
}

export function readSavedShelf(text: string | null): SavedShelf {
  if (!text) return { rosters: [], needsSideCopy: false, current: true }
  let entries: unknown
  try {
    entries = JSON.parse(text)
  } catch {}
  if (!Array.isArray(entries)) return { rosters: [], needsSideCopy: true, current: false }
  const read = entries.map(readRoster)
  const rosters = read.filter((roster) => roster !== undefined)
  return {
    rosters,
    needsSideCopy: rosters.length < read.length,
    current: read.every((roster, index) => roster === entries[index]),
  }
}

/** Where a text is kept that could not be read whole. */
export const sideKey = (key: string): string => `${key}.unreadable`

const textOf = remember((roster: Roster) => JSON.stringify(roster))

/** The lists as one text. A list is written out once, however often its neighbours change. */
export const savedText = (rosters: readonly Roster[]): string => `[${rosters.map(textOf).join()}]`
