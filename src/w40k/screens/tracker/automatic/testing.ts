import { vi } from 'vitest'
import type { TextStore } from '@/platform/textStore'
import { createBattleEngine } from '@/w40k/battle/engine/engine'
import { IDLE_LINK } from '@/w40k/battle/engine/link'
import type { BattleSession } from '@/w40k/battle/records'
import { createBattleStore } from '@/w40k/battle/store/battleStore'
import { battle } from '@/w40k/battle/testing'
import type { Roster } from '@/w40k/lists/records'
import type { TrackerFlowInputs } from './flow/flow'
import { createTrackerFlowStore } from './flow/flowStore'
import { TRACKER_AUTOMATIONS } from './flow/trackerAutomations'

interface Opening {
  /** Starts a new battle with these fields. Without them, the tracker resumes the one in storage. */
  fields?: Partial<BattleSession>
  roster?: Roster
  /** Returns inputs that the app's page would give the tracker, such as the viewed round or the reminder settings. */
  scene?: () => Partial<TrackerFlowInputs>
}

/** Starts or resumes a battle with the automatic tracker, as the tracker's page does. The test must use fake timers. */
export async function openTracker(storage: TextStore, { fields, roster, scene }: Opening = {}) {
  const store = createBattleStore(storage)
  store.follow('anon', null)
  await vi.advanceTimersByTimeAsync(10)
  const engine = createBattleEngine(store)
  engine.surround({ getRoster: () => roster, link: IDLE_LINK, notify: () => {} })
  if (fields) store.startSession(battle(fields))

  let flow = createTrackerFlowStore(TRACKER_AUTOMATIONS)
  const see = () => {
    const now = engine.data.getState()
    const { session } = now
    if (session?.tracking === 'manual') {
      flow.stop()
      flow = createTrackerFlowStore(TRACKER_AUTOMATIONS)
    } else if (session) flow.see({ engine: now, session, viewed: session.round, ...scene?.() })
  }
  see()
  // Update the tracker after each change of the battle, but only once the current event is over, as in the app. `leave`
  // ends the updates.
  const leave = engine.data.subscribe(() => queueMicrotask(see))
  return {
    store,
    get flow() {
      return flow
    },
    see,
    /** Closes the tracker; the battle goes on. */
    leave,
    get engine() {
      return engine.data.getState()
    },
    get session() {
      return engine.data.getState().session!
    },
    stop() {
      for (const end of [leave, engine.stop, store.stop, flow.stop]) end()
    },
  }
}

export type OpenTracker = Awaited<ReturnType<typeof openTracker>>
