import { memoize } from '@/basics/memoize'
import { storage } from '@/platform/storage'
import type { StoreData } from '@/sync/deviceStore'
import { useStoreWhileVisible } from '@/ui/useStoreWhileVisible'
import { onHH3DataLoaded } from '../data/pack'
import { createForcesStore } from './forcesStore'
import { migrateNames } from './nameChanges'
import type { HH3Roster } from './records'

/** One store for the lifetime of the app, so that every page sees the latest write. */
export const forces = createForcesStore(storage)
onHH3DataLoaded((data) => forces.renameAll((force) => migrateNames(data, force)))

export interface HH3RostersState {
  rosters: readonly HH3Roster[]
  /** The force that the player has chosen, or else the first one. */
  active: HH3Roster | undefined
  /** True once the stored forces have been read, or could not be. */
  ready: boolean
  trouble: StoreData<HH3Roster, 'active'>['trouble']
}

const viewOf = memoize(
  ({ items, extras, loaded, trouble }: StoreData<HH3Roster, 'active'>): HH3RostersState => ({
    rosters: items,
    active: items.find(({ id }) => id === extras.active) ?? items[0],
    ready: loaded,
    trouble,
  }),
)

/**
 * Re-renders the caller when what it selects changes; on a covered page, only once the page is visible again. Change
 * forces through `forces`.
 */
export const useHH3Rosters = <T>(select: (state: HH3RostersState) => T): T =>
  useStoreWhileVisible(forces.data, (data) => select(viewOf(data)))

export const useForce = (id: string): HH3Roster | undefined =>
  useHH3Rosters(({ rosters }) => rosters.find((force) => force.id === id))
