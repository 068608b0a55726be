import { storage } from '@/platform/storage'
import { useStoreOfPage } from '@/ui/useStoreOfPage'
import type { HH3BattleRecord } from '../records'
import { createBattleLog } from './battleLog'

/** One for the whole run of the app. */
export const battleLog = createBattleLog(storage)

export interface HH3LogState {
  /** The latest recorded first. */
  battles: readonly HH3BattleRecord[]
  /** True once the stored records have been read, or could not be. */
  ready: boolean
}

/** Draws the caller anew when what it selects changes. Changes are made through `battleLog`. */
export const useHH3Log = <T>(select: (state: HH3LogState) => T): T =>
  useStoreOfPage(battleLog.data, ({ items, loaded }) => select({ battles: items, ready: loaded }))
