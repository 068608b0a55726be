import { backend } from '@/backend/client'
import { storage } from '@/platform/storage'
import { useStoreOfPage } from '@/ui/useStoreOfPage'
import { createHH3BattleStore, type HH3BattleState } from './battleStore'
import { battleLog } from './log/useHH3Log'

/** One for the whole run of the app, like the forces'. Changes are made through it. */
export const hh3Battle = createHH3BattleStore(storage, backend, battleLog.amend)

/** Draws the caller anew when what it selects changes; on a covered page, once that is seen again. */
export const useHH3Battle = <T>(select: (state: HH3BattleState) => T): T =>
  useStoreOfPage(hh3Battle.data, select)
