/*
 * Remembers a default size and loadout per datasheet in one synced preference, a record keyed by
 * `loadoutKey`. Callers build the key, then read, save or clear with it. Stored text passes
 * through `readDefaultLoadouts`, which drops malformed entries one by one and keeps the rest.
 */
import { pref } from '@/prefs/pref'
import { readObject } from '@/prefs/readers'
import type { EditionId } from '@/w40k/data/records'
import { isUnitComp } from '../readers'
import type { UnitComp } from '../records'

/** The size and loadout that a player has chosen for new copies of a datasheet. */
export interface DefaultLoadout {
  tierIndex: number
  comp?: UnitComp
  at: string
}

type DefaultLoadouts = Readonly<Record<string, DefaultLoadout | undefined>>

export const defaultLoadouts = pref({
  key: 'defaultLoadouts',
  first: {},
  read: readDefaultLoadouts,
  synced: true,
})

interface LoadoutOwner {
  edition: EditionId
  factionId: string
  unitId: string
  allied: boolean
}

/**
 * Gives keys such as `11e|orks|boyz|ally`. Saved data uses them, so a change to the parts or their
 * order orphans existing defaults.
 */
export const loadoutKey = ({ edition, factionId, unitId, allied }: LoadoutOwner): string =>
  [edition, factionId, unitId, allied ? 'ally' : 'own'].join('|')

export const savedLoadout = (key: string): DefaultLoadout | undefined => defaultLoadouts.get()[key]

export function saveDefaultLoadout(key: string, tierIndex: number, comp?: UnitComp): void {
  const loadout = { tierIndex, ...(comp && { comp }), at: new Date().toISOString() }
  defaultLoadouts.set((saved) => ({ ...saved, [key]: loadout }))
}

/**
 * Overwrites the entry with `undefined` instead of removing the key. `savedLoadout` returns the
 * same for both, and `isLoadout` rejects such an entry because it has no numeric `tierIndex`.
 */
export const clearDefaultLoadout = (key: string): void =>
  defaultLoadouts.set((saved) => ({ ...saved, [key]: undefined }))

export function readDefaultLoadouts(text: string | null): DefaultLoadouts {
  return Object.fromEntries(
    Object.entries(readObject(text)).filter((entry): entry is [string, DefaultLoadout] =>
      isLoadout(entry[1]),
    ),
  )
}

/**
 * `?? {}` lets a null entry fail the checks instead of throwing. `comp` may be absent, but a
 * malformed one rejects the whole entry.
 */
function isLoadout(entry: unknown): entry is DefaultLoadout {
  const { tierIndex, at, comp } = (entry ?? {}) as Partial<DefaultLoadout>
  const sound = comp === undefined || isUnitComp(comp)
  return typeof tierIndex === 'number' && tierIndex >= 0 && typeof at === 'string' && sound
}
