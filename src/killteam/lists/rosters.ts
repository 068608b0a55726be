import { subscribeToAccount } from '@/account/identity'
import { createSystemShelf, type ShelfState } from '@/lists/systemShelf'
import { useShelf } from '@/lists/useShelf'
import { storage } from '@/platform/storage'
import type { KTBattle, KTRoster } from './records'
import { ROSTERS } from './savedRosters'

/** The player's rosters, the one in use and the running battle. Nothing else writes them. */
export const rosters = createSystemShelf(storage, ROSTERS)
subscribeToAccount(rosters.follow)

/** Reads the state of `rosters`, which also has the functions that change it. */
export const useKillTeam = <S>(select: (state: ShelfState<KTRoster, KTBattle>) => S): S =>
  useShelf(rosters, select)

export const useRoster = (id: string): KTRoster | undefined =>
  useKillTeam(({ items }) => items.find((roster) => roster.id === id))
