import { afterNextPaint } from './afterNextPaint'
import { notePageChange } from './doubleTap'
import { createSignal } from './signal'

/**
 * Styles of the page in front, and of the pages that it covers. Covered pages keep their layout, so that a tap can show
 * one at once, before the router's slow re-render.
 */
export const VISIBLE_PAGE_STYLE = { contentVisibility: 'visible', visibility: 'inherit', zIndex: 0 } as const
export const COVERED_PAGE_STYLE = { contentVisibility: 'hidden', visibility: 'inherit', zIndex: -1 } as const
/**
 * For a page that is rendered in advance: invisible, but quick to measure. Each value must differ from
 * `VISIBLE_PAGE_STYLE`, since React only writes values that change.
 */
export const PREPARED_PAGE_STYLE = { contentVisibility: 'initial', visibility: 'hidden', zIndex: -1 } as const
/** Older browsers still draw covered pages, beneath the one in front. Covered pages mustn't take the focus there. */
export const DRAWS_COVERED_PAGES = !CSS.supports('content-visibility', 'hidden')

function place(id: string, style: typeof VISIBLE_PAGE_STYLE | typeof COVERED_PAGE_STYLE): boolean {
  const page = document.getElementById(id)
  if (page) Object.assign(page.style, style)
  notePageChange()
  return page !== null
}

export const pageShownSignal = createSignal()

/** Shows a page that was built ahead; false if there is none. */
export function showPage(id: string): boolean {
  const stands = place(id, VISIBLE_PAGE_STYLE)
  if (stands) pageShownSignal.emit()
  return stands
}

export function leavePage(page: string, other: string, leave: () => void): () => void {
  if (place(other, VISIBLE_PAGE_STYLE)) place(page, COVERED_PAGE_STYLE)
  return afterNextPaint(leave)
}
