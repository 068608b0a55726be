import { createSignal } from './signal'

/** Tells, only in a browser, that a page has come into sight before the router hears of it. */
export const pageShown = createSignal()

/** Shows the page beneath another before the router hears that the player leaves that one. */
export function leavePage(_page: string, _beneath: string, leave: () => void): void {
  leave()
}
