import { subscribeToAccount } from '@/account/identity'
import { createSystemShelf, type ShelfState } from '@/lists/systemShelf'
import { useShelf } from '@/lists/useShelf'
import { storage } from '@/platform/storage'
import type { NecroBattle, NecroGang } from './records'
import { GANGS } from './savedGangs'

/** The player's gangs, the one in use and the running battle. Nothing else writes them. */
export const gangs = createSystemShelf(storage, GANGS)
subscribeToAccount(gangs.follow)

/** Reads the state of `gangs`, which also has the functions that change it. */
export const useNecromunda = <S>(select: (state: ShelfState<NecroGang, NecroBattle>) => S): S =>
  useShelf(gangs, select)

export const useGang = (id: string): NecroGang | undefined =>
  useNecromunda(({ items }) => items.find((gang) => gang.id === id))
