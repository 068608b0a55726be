import { createContext, type ReactNode, use, useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { usePageEffect } from '@/ui/pageOpening'
import { prerenderOnTouch } from '@/ui/prerenderOnTouch'
import type { PressHandlers } from '@/ui/wayTo'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { useReminderSettings } from '../choices/useReminderSettings'
import type { TrackerFlowState } from './flow'
import { createTrackerFlowStore, type TrackerFlowStore } from './flowStore'
import type { TrackerSheet } from './sheets'
import { TRACKER_AUTOMATIONS } from './trackerAutomations'

const FlowContext = createContext<TrackerFlowStore | null>(null)

/** Provides the tracker's flow store for as long as the tracker is mounted. */
export function TrackerFlow({ viewed, children }: { viewed: number; children: ReactNode }) {
  const [store] = useState(() => createTrackerFlowStore(TRACKER_AUTOMATIONS))
  usePageEffect(() => store.stop, [store])
  return (
    <FlowContext value={store}>
      {children}
      <Watch store={store} viewed={viewed} />
    </FlowContext>
  )
}

/** Passes changes of the battle to the flow store. A component of its own, so that they don't re-render the tracker. */
function Watch({ store, viewed }: { store: TrackerFlowStore; viewed: number }) {
  const engine = useBattleEngine()
  const { session } = engine
  const reminders = useReminderSettings()
  usePageEffect(() => {
    if (session) store.see({ engine, session, viewed, reminders })
  }, [store, engine, session, viewed, reminders])
  return null
}

function useFlowStore(): TrackerFlowStore {
  const store = use(FlowContext)
  if (!store) throw new Error('The flow of the tracker must be used within a TrackerFlow')
  return store
}

/** Opens and closes the tracker's sheets, and changes its flow state. */
export const useFlowActions = (): Pick<TrackerFlowStore, 'open' | 'close' | 'change'> => useFlowStore()

/** Returns the props with which a button opens a sheet. */
export function useWayToTrackerSheet(): (sheet: TrackerSheet) => PressHandlers {
  const { data, open } = useFlowStore()
  const draw = (ahead: TrackerSheet | null) =>
    data.setState(({ aheadKey }) => ({ ahead, aheadKey: aheadKey + 1 }))
  return (sheet) => ({
    onPressIn: () =>
      prerenderOnTouch(
        () => data.getState().sheet || draw(sheet),
        () => data.getState().ahead === sheet && draw(null),
      ),
    onPress: () => open(sheet),
  })
}

export function useTrackerFlow<T>(select: (flow: TrackerFlowState) => T): T {
  return useStore(useFlowStore().data, useShallow(select))
}
