import { subscribeToAccount } from '@/account/identity'
import { createSkirmishGameStore, type SkirmishGameState } from '@/lists/skirmishGameStore'
import { useSkirmishGameStore } from '@/lists/useSkirmishGameStore'
import { storage } from '@/platform/storage'
import type { NecroBattle, NecroGang } from './records'
import { GANG_STORE_CONFIG } from './savedGangs'

/** The player's gangs, the one in use and the running battle. Nothing else writes them. */
export const gangs = createSkirmishGameStore(storage, GANG_STORE_CONFIG)
subscribeToAccount(gangs.follow)

/** Reads the state of `gangs`, which also has the functions that change it. */
export const useNecromunda = <S>(select: (state: SkirmishGameState<NecroGang, NecroBattle>) => S): S =>
  useSkirmishGameStore(gangs, select)

export const useGang = (id: string): NecroGang | undefined =>
  useNecromunda(({ items }) => items.find((gang) => gang.id === id))
