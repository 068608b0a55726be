import { createContext, type ReactNode, use, useEffect, useLayoutEffect, useSyncExternalStore } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { lateBackend } from '@/backend/lateBackend'
import { holdAwake, releaseAwake } from '@/platform/keepAwake'
import { confirm } from '@/ui/confirm'
import { dataVersion, subscribeEditions } from '@/w40k/data/registry'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { battles, useBattles } from './BattlesProvider'
import { type BattleEngine, createBattleEngine } from './engine/engine'
import { useRowPriorities } from './engine/priorityStore'
import { createBattleLink } from './link/battleLink'
import { createLastWord } from './link/lastWord'

const engine = createBattleEngine(battles)
createBattleLink(battles, engine, lateBackend)
createLastWord(battles, lateBackend)
const AWAKE = 'quorvel-battle'

const EngineContext = createContext(false)

export function BattleEngineProvider({ children }: { children: ReactNode }) {
  const getRoster = useRosters((state) => state.getRoster)
  const lists = useRosters((state) => state.allRosters)
  const priorities = useRowPriorities()
  const version = useSyncExternalStore(subscribeEditions, dataVersion, dataVersion)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the engine reads its list anew when lists or datasheets change
  useLayoutEffect(() => {
    const notify = (title: string, message: string) => confirm({ title, message })
    engine.surround({ getRoster, priorities, notify })
  }, [getRoster, lists, priorities, version])

  const settleCrusadeCards = useRosters((state) => state.settleCrusadeCards)
  const inBattle = useBattles(({ loaded, session }) => (loaded ? (session?.rosterId ?? null) : undefined))
  // biome-ignore lint/correctness/useExhaustiveDependencies: any list may be a force that has changed
  useEffect(() => {
    if (inBattle !== undefined) settleCrusadeCards(inBattle)
  }, [inBattle, settleCrusadeCards, lists])

  const isOpen = useStore(engine.data, ({ session }) => session !== null)
  useEffect(() => {
    if (!isOpen) return
    holdAwake(AWAKE)
    return () => releaseAwake(AWAKE)
  }, [isOpen])
  return <EngineContext value>{children}</EngineContext>
}

/** The running battle. With a selector, the caller is redrawn only when what it selects changes. */
export function useBattleEngine(): BattleEngine
export function useBattleEngine<T>(select: (engine: BattleEngine) => T): T
export function useBattleEngine<T>(select?: (engine: BattleEngine) => T): BattleEngine | T {
  if (!use(EngineContext)) throw new Error('useBattleEngine must be used within a BattleEngineProvider')
  const selected = useShallow((state: BattleEngine) => (select ? select(state) : state))
  return useStore(engine.data, selected)
}
