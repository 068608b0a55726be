/*
 * Builds 300 lists from one faction's datasheets and serializes them while the module loads, so
 * importers don't count this in their own times.
 */
import { getFactionData } from '@/w40k/data/registry'
import { unitAsAdded } from '@/w40k/lists/loadout/initialLoadout'
import type { Roster } from '@/w40k/lists/records'

export const faction = getFactionData('11e', 'space-marines')!
const at = { edition: '11e' as const, factionId: faction.id }

/**
 * Ids 100 apart have the same units: lists 5, 105 and 205 all take sheets 5 to 29.
 */
const list = (id: number): Roster => ({
  ...at,
  id: `l${id}`,
  name: `List ${id}`,
  factionName: faction.name,
  detachmentNames: [faction.detachments?.[0]?.name ?? ''],
  dpLimit: 3,
  pointsLimit: 2000,
  units: faction.units
    .slice(id % 100, (id % 100) + 25)
    .map((sheet, index) => ({ uid: `u${index}`, ...unitAsAdded(sheet, undefined, at) })),
  createdAt: '',
  updatedAt: '',
})

/** The text that the device of a player with 300 lists of 25 units stores. */
export const storedListsText = JSON.stringify(Array.from({ length: 300 }, (_, id) => list(id)))
