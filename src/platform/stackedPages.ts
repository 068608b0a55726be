import { createSignal } from './signal'

/** Tells, only in a browser, that a page has come into sight before the router hears of it. */
export const pageShown = createSignal()

/** Whether a covered page can be seen through the one in front. */
export const DRAWS_UNSEEN = true

/** Shows another page before the router hears that the player leaves this one. The returned function keeps it from hearing. */
export function leavePage(_page: string, _other: string, leave: () => void): () => void {
  leave()
  return () => {}
}
