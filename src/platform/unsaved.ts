import { createStore } from 'zustand/vanilla'

/** Whether the device refuses to store something that a part of the app has to save. */
export const unsaved = createStore(() => ({ isRefused: false }))

/** Parts of the app whose last write was refused by the device. */
const refused = new Set<object>()

/**
 * Records whether a part of the app, such as the preferences, could store its last changes. `part` is any object that
 * belongs to that part alone, and identifies it.
 */
export function noteSaveResult(part: object, stored: boolean): void {
  if (stored) refused.delete(part)
  else refused.add(part)
  if (unsaved.getState().isRefused !== refused.size > 0) unsaved.setState({ isRefused: refused.size > 0 })
}
