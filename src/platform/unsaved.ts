import { createStore } from 'zustand/vanilla'

/** Whether the device refuses to store what some part of the app has to keep. */
export const unsaved = createStore(() => ({ isRefused: false }))

/** Those whose last write was refused. */
const refused = new Set<object>()

/** Tells how the last write of a part ended, which any object of its own stands for. */
export function noteSaving(part: object, stored: boolean): void {
  if (stored) refused.delete(part)
  else refused.add(part)
  if (unsaved.getState().isRefused !== refused.size > 0) unsaved.setState({ isRefused: refused.size > 0 })
}
