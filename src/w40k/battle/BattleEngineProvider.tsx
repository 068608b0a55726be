import { createContext, type ReactNode, use, useEffect, useLayoutEffect, useSyncExternalStore } from 'react'
import { type StoreApi, useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { shallow } from 'zustand/shallow'
import { createStore } from 'zustand/vanilla'
import { lazyBackend } from '@/backend/lazyBackend'
import { afterNextPaint } from '@/platform/afterNextPaint'
import { holdAwake, releaseAwake } from '@/platform/keepAwake'
import { storage } from '@/platform/storage'
import { confirm } from '@/ui/confirm'
import { dataVersion, subscribeEditions } from '@/w40k/data/registry'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { battles, useBattles } from './BattlesProvider'
import { type BattleEngine, createBattleEngine } from './engine/engine'
import { useRowPriorities } from './engine/priorityStore'
import { createBattleLink } from './link/battleLink'
import { createFinalScoreSync } from './link/finalScoreSync'
import { battlePositionOf } from './rules/positions'

const engine = createBattleEngine(battles)
createBattleLink(battles, engine, lazyBackend, storage)
createFinalScoreSync(battles, lazyBackend)
const AWAKE = 'quorvel-battle'

/** The store from which components read the battle. */
const EngineContext = createContext<StoreApi<BattleEngine> | null>(null)

/**
 * A copy of the battle's store. Changes for which `waitsFor` is true reach it a frame later, so that the player first
 * sees the response to their tap.
 */
function createDeferredStore(waitsFor: (now: BattleEngine, before: BattleEngine) => boolean) {
  const store = createStore(engine.data.getState)
  let isWaiting = false
  engine.data.subscribe((now, before) => {
    if (isWaiting) return
    const follow = () => {
      isWaiting = false
      store.setState(engine.data.getState(), true)
    }
    isWaiting = waitsFor(now, before)
    if (isWaiting) afterNextPaint(follow)
    else follow()
  })
  return store
}

let isInSheet = false
const phaseDeferred = createDeferredStore((now, before) => isInSheet || hasMoved(now, before))
const deferred = createDeferredStore(({ session: now }, { session: before }) => Boolean(now && before))

const hasMoved = ({ session: now }: BattleEngine, { session: before }: BattleEngine) =>
  Boolean(now && before && !shallow(battlePositionOf(now), battlePositionOf(before)))

/** Makes a change from within a sheet: the content of `DeferredPhaseProvider` behind it updates a frame later. */
export function changeBattleFromSheet(change: () => void): void {
  isInSheet = true
  try {
    change()
  } finally {
    isInSheet = false
  }
}

/**
 * Shows a new phase or round a frame later: much of the screen changes then, and the player should first see the
 * response to their tap.
 */
export const DeferredPhaseProvider = ({ children }: { children: ReactNode }) => (
  <EngineContext value={phaseDeferred}>{children}</EngineContext>
)

/** Shows every change of the battle a frame later. For content that only displays the battle. */
export const DeferredBattleProvider = ({ children }: { children: ReactNode }) => (
  <EngineContext value={deferred}>{children}</EngineContext>
)

/** Its content follows every change of the battle at once, even inside a `DeferredPhaseProvider`. */
export const ImmediateBattleProvider = ({ children }: { children: ReactNode }) => (
  <EngineContext value={engine.data}>{children}</EngineContext>
)

export function BattleEngineProvider({ children }: { children: ReactNode }) {
  const getRoster = useRosters((state) => state.getRoster)
  const lists = useRosters((state) => state.allRosters)
  const priorities = useRowPriorities()
  const version = useSyncExternalStore(subscribeEditions, dataVersion, dataVersion)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the engine must read its list again when lists or datasheets change
  useLayoutEffect(() => {
    const notify = (title: string, message: string) => confirm({ title, message })
    engine.surround({ getRoster, priorities, notify })
  }, [getRoster, lists, priorities, version])

  const settleCrusadeCards = useRosters((state) => state.settleCrusadeCards)
  const inBattle = useBattles(({ loaded, session }) => (loaded ? (session?.rosterId ?? null) : undefined))
  // biome-ignore lint/correctness/useExhaustiveDependencies: any changed list may be a Crusade force
  useEffect(() => {
    if (inBattle !== undefined) settleCrusadeCards(inBattle)
  }, [inBattle, settleCrusadeCards, lists])

  const isOpen = useStore(engine.data, ({ session }) => session !== null)
  useEffect(() => {
    if (!isOpen) return
    holdAwake(AWAKE)
    return () => releaseAwake(AWAKE)
  }, [isOpen])
  return <ImmediateBattleProvider>{children}</ImmediateBattleProvider>
}

/** The running battle. With a selector, the caller re-renders only when the selected part changes. */
export function useBattleEngine(): BattleEngine
export function useBattleEngine<T>(select: (engine: BattleEngine) => T): T
export function useBattleEngine<T>(select?: (engine: BattleEngine) => T): BattleEngine | T {
  const store = use(EngineContext)
  if (!store) throw new Error('useBattleEngine must be used within a BattleEngineProvider')
  const selected = useShallow((state: BattleEngine) => (select ? select(state) : state))
  return useStore(store, selected)
}
