import { withFields } from '@/basics/fields'
import { asRecord, asTexts, isRecords, isTexts, type UnknownRecord } from '@/basics/readers'
import { tr } from '@/i18n/tr'
import { withNonEditChangeTime } from '@/lists/stamps'
import { type ItemKind, userItemStorageKeys } from '@/sync/itemKind'
import type { EditionId } from '@/w40k/data/records'
import { repairedCrusadeForce } from './crusade/readers'
import { emitRosterEvent } from './events'
import { defaultDp } from './loadout/points'
import { migrateRosterToBook } from './migrateRoster'
import type { Roster } from './records'
import { repairedUnit } from './repairedUnit'
import { isSubmitted } from './submittedLists'
import { duplicateRosterTx } from './transactions'

// Validates and updates every list that is read from this device or the cloud.

/** Whether every screen can show the record. */
const showable = (record: UnknownRecord): boolean =>
  typeof record.id === 'string' &&
  Array.isArray(record.units) &&
  record.units.every((unit) => asRecord(unit)) &&
  Array.isArray(record.detachmentNames)

/** Optional fields that must be text. */
const TEXTS = ['disposition', 'notes', 'folder', 'colour', 'patrolId'] as const

/** Adds missing fields to a saved list, and repairs damaged ones. */
function completed(record: UnknownRecord): UnknownRecord {
  const missing: Partial<Roster> = {}
  for (const field of TEXTS)
    if (record[field] !== undefined && typeof record[field] !== 'string') missing[field] = undefined
  for (const field of ['name', 'factionName'] as const)
    if (typeof record[field] !== 'string') missing[field] = ''
  if (record.submittedTo !== undefined && !isRecords(record.submittedTo)) missing.submittedTo = undefined
  if (record.unitOrder !== undefined && !isTexts(record.unitOrder)) missing.unitOrder = undefined
  const { detachmentNames, detachmentName, dpLimit, pointsLimit } = record
  if (!Array.isArray(detachmentNames))
    missing.detachmentNames = typeof detachmentName === 'string' && detachmentName ? [detachmentName] : []
  else if (asTexts(detachmentNames) === undefined)
    missing.detachmentNames = detachmentNames.filter((name) => typeof name === 'string')
  if (typeof dpLimit !== 'number')
    missing.dpLimit = defaultDp(typeof pointsLimit === 'number' ? pointsLimit : 2000)
  const crusade = repairedCrusadeForce(record.crusade)
  if (crusade !== record.crusade) missing.crusade = crusade
  if (record.crusadeArmyOf !== undefined && typeof record.crusadeArmyOf !== 'string')
    missing.crusadeArmyOf = undefined
  return Object.keys(missing).length ? withFields(record, missing) : record
}

/** The list, updated to the current game data; undefined if the value isn't a list. */
export function readRoster(value: unknown): Roster | undefined {
  const record = asRecord(value)
  const whole = record && completed(record)
  if (!whole || !showable(whole)) return undefined
  const saved = whole as unknown as Roster
  const units = saved.units.map(repairedUnit)
  const roster = units.every((unit, place) => unit === saved.units[place]) ? saved : { ...saved, units }
  try {
    return migrateRosterToBook(roster)
  } catch (error) {
    console.warn(`The list ${roster.id} stays as it was saved`, error)
    return roster
  }
}

/** How lists are read and stored, with the active list of each edition. */
export const LIST_ITEM_KIND: ItemKind<Roster, EditionId> = {
  name: 'quorvel.rosters',
  read: readRoster,
  stampAside: withNonEditChangeTime,
  /**
   * Turns the list version that lost a sync conflict into a separate list, which is the same on every device. It keeps
   * the version's time, so that any later edit counts as newer.
   */
  setApart(roster, id) {
    let units = 0
    const name = tr('{name} (other version)', { name: roster.name })
    const copy = duplicateRosterTx(roster, { id, name }, () => `${id}-${units++}`)
    const to = { ...copy, createdAt: roster.updatedAt, updatedAt: roster.updatedAt }
    // Tell other stores about the new list: its units have new uids, so the photo store has to copy their photos.
    emitRosterEvent({ type: 'set-apart', from: roster, to })
    return to
  },
  isHeld: isSubmitted,
  keys: (identity) => ({
    ...userItemStorageKeys('quorvel.rosters')(identity),
    extras: {
      '11e': `quorvel.activeRoster.v1:${identity}`,
      '10e': `quorvel.activeRoster.v1:${identity}@10e`,
    },
    declined: `quorvel.anonAdoptAsked.v1:${identity}`,
  }),
  oldKeys: { items: 'quorvel.rosters.v1', extras: { '11e': 'quorvel.activeRoster.v1' } },
}
