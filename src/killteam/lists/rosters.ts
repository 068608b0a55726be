import { subscribeToAccount } from '@/account/identity'
import { createSkirmishGameStore, type SkirmishGameState } from '@/lists/skirmishGameStore'
import { useSkirmishGameStore } from '@/lists/useSkirmishGameStore'
import { storage } from '@/platform/storage'
import type { KTBattle, KTRoster } from './records'
import { ROSTER_STORE_CONFIG } from './savedRosters'

/** Stores the player's rosters, which of them is in use, and unfinished battles. */
export const rosters = createSkirmishGameStore(storage, ROSTER_STORE_CONFIG)
subscribeToAccount(rosters.follow)

/** Reads the state of `rosters`, which also has the functions that change it. */
export const useKillTeam = <S>(select: (state: SkirmishGameState<KTRoster, KTBattle>) => S): S =>
  useSkirmishGameStore(rosters, select)

export const useRoster = (id: string): KTRoster | undefined =>
  useKillTeam(({ items }) => items.find((roster) => roster.id === id))
