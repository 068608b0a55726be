import { createSignal } from './signal'

/** Emits in browsers when a page has come into view, before the router knows of it. */
export const pageShownSignal = createSignal()

/** Whether covered pages are still drawn beneath the one in front. */
export const DRAWS_COVERED_PAGES = true

/**
 * Shows another page, and only then tells the router that the player leaves this one. The returned function keeps the
 * router from being told.
 */
export function leavePage(_page: string, _other: string, leave: () => void): () => void {
  leave()
  return () => {}
}
