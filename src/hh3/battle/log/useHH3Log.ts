import { storage } from '@/platform/storage'
import { useStoreWhileVisible } from '@/ui/useStoreWhileVisible'
import type { HH3BattleRecord } from '../records'
import { createBattleLog } from './battleLog'

/** One log for the lifetime of the app. */
export const battleLog = createBattleLog(storage)

export interface HH3LogState {
  /** The latest recorded first. */
  battles: readonly HH3BattleRecord[]
  /** True once the stored records have been read, or reading them has failed. */
  ready: boolean
}

/** Re-renders the caller when what it selects changes. Change the log through `battleLog`. */
export const useHH3Log = <T>(select: (state: HH3LogState) => T): T =>
  useStoreWhileVisible(battleLog.data, ({ items, loaded }) => select({ battles: items, ready: loaded }))
