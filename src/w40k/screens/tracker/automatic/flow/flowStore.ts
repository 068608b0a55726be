import { createStore } from 'zustand/vanilla'
import {
  INITIAL_TRACKER_FLOW,
  type TrackerAutomation,
  type TrackerFlowInputs,
  type TrackerFlowState,
  type TrackerSheetToOpen,
} from './flow'
import type { TrackerSheet } from './sheets'

/** Time that one sheet gets to close before the next one opens. */
export const BETWEEN_SHEETS_MS = 220

export type TrackerFlowStore = ReturnType<typeof createTrackerFlowStore>

/** Holds the automatic tracker's state, and lets its parts open their sheets one at a time. */
export function createTrackerFlowStore(parts: readonly TrackerAutomation[]) {
  const data = createStore<TrackerFlowState>(() => INITIAL_TRACKER_FLOW)
  let scene: TrackerFlowInputs | null = null
  let timer: ReturnType<typeof setTimeout> | undefined

  function wait() {
    timer ??= setTimeout(() => {
      timer = undefined
      const due = nextDue()
      if (due) show(due)
    }, BETWEEN_SHEETS_MS)
  }

  function stopWaiting() {
    clearTimeout(timer)
    timer = undefined
  }

  /**
   * The sheet that the tracker should open next. Called again after the pause before it opens, since the battle may
   * have changed in the meantime.
   */
  function nextDue(): TrackerSheetToOpen | null {
    const flow = data.getState()
    if (!scene || flow.sheet) return null
    for (const part of parts) {
      const due = part.due?.(flow, scene)
      if (due) return due
    }
    return null
  }

  function show({ sheet, flow }: TrackerSheetToOpen) {
    stopWaiting()
    data.setState({ ...flow, sheet, ahead: null })
  }

  function act(): boolean {
    const flow = data.getState()
    if (!scene || flow.sheet) return false
    for (const part of parts) {
      const action = part.act?.(flow, scene)
      if (!action) continue
      data.setState(action.flow)
      action.run(scene.engine)
      return true
    }
    return false
  }

  function settle() {
    if (act()) return
    const due = nextDue()
    if (!due) stopWaiting()
    else if (due.atOnce && timer === undefined) show(due)
    else wait()
  }

  function change(
    next: (flow: TrackerFlowState, scene: TrackerFlowInputs | null) => Partial<TrackerFlowState>,
  ) {
    const { sheet } = data.getState()
    data.setState(next(data.getState(), scene))
    // Pause first: a sheet that opened at once in the same place could take a tap meant for the old one.
    if (sheet && !data.getState().sheet) wait()
    settle()
  }

  return {
    data,
    change,
    /** Opens a sheet that the player has asked for. It replaces the open one, if any. */
    open(sheet: TrackerSheet) {
      stopWaiting()
      data.setState({ sheet, ahead: null })
    },
    close() {
      change((flow, now) => {
        const { sheet } = flow
        if (!sheet) return flow
        const closed: TrackerFlowState = { ...flow, sheet: null }
        return now ? parts.reduce((next, part) => part.closed?.(next, sheet, now) ?? next, closed) : closed
      })
    },
    /**
     * Updates the tracker's state, and opens a sheet if one is due. Must be called after every change of the battle.
     */
    see(now: TrackerFlowInputs) {
      const before = scene
      scene = now
      change((flow) =>
        parts.reduce(
          (next, part) => (before ? part.moved?.(next, now, before) : part.opened?.(next, now)) ?? next,
          flow,
        ),
      )
    },
    stop: stopWaiting,
  }
}
