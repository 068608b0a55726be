import { createContext, type ReactNode, use, useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { usePageEffect } from '@/ui/pageOpening'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { useReminderWishes } from '../choices/useReminderWishes'
import type { Flow } from './flow'
import { createFlowStore, type FlowStore } from './flowStore'
import { PARTS } from './parts'

const FlowContext = createContext<FlowStore | null>(null)

/** Keeps the flow of the tracker inside it, from its first drawing to its last. */
export function TrackerFlow({ viewed, children }: { viewed: number; children: ReactNode }) {
  const [store] = useState(() => createFlowStore(PARTS))
  usePageEffect(() => store.stop, [store])
  return (
    <FlowContext value={store}>
      {children}
      <Watch store={store} viewed={viewed} />
    </FlowContext>
  )
}

/** Draws nothing, so that a change of the battle redraws nothing here. */
function Watch({ store, viewed }: { store: FlowStore; viewed: number }) {
  const engine = useBattleEngine()
  const { session } = engine
  const reminders = useReminderWishes()
  usePageEffect(() => {
    if (session) store.see({ engine, session, viewed, reminders })
  }, [store, engine, session, viewed, reminders])
  return null
}

/** Opens and closes the sheets of the tracker, and changes what it keeps. */
export function useFlowActions(): Pick<FlowStore, 'open' | 'close' | 'change'> {
  const store = use(FlowContext)
  if (!store) throw new Error('useFlowActions must be used within a TrackerFlow')
  return store
}

export function useFlow<T>(select: (flow: Flow) => T): T {
  const store = use(FlowContext)
  if (!store) throw new Error('useFlow must be used within a TrackerFlow')
  return useStore(store.data, useShallow(select))
}
