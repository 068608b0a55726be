import { tieToAccount } from '@/account/identity'
import { stampEdit } from '@/lists/stamps'
import { createSystemShelf, type ShelfState } from '@/lists/systemShelf'
import { useShelf } from '@/lists/useShelf'
import { storage } from '@/platform/storage'
import type { KTBattle, KTRoster } from './records'
import { ROSTERS } from './savedRosters'

/** The player's rosters, the one in use and the running battle. Nothing else writes them. */
export const rosters = createSystemShelf(storage, ROSTERS)
tieToAccount(rosters.follow)

/** Changes the roster itself; its games are written with `rosters.edit`. */
export const editRoster = (id: string, next: (roster: KTRoster) => KTRoster): void =>
  rosters.edit(id, (now) => {
    const after = next(now)
    return after === now ? now : stampEdit(after, after.updatedAt)
  })

/** Changes are made through `rosters`. */
export const useKillTeam = <S>(select: (state: ShelfState<KTRoster, KTBattle>) => S): S =>
  useShelf(rosters, select)

export const useRoster = (id: string): KTRoster | undefined =>
  useKillTeam(({ items }) => items.find((roster) => roster.id === id))
