import { pageChanged } from './doubleTap'
import { createSignal } from './signal'
import { whenAnswered } from './whenAnswered'

/**
 * The pages of a stack lie on top of each other. Those that are covered keep their layout, so that a tap can show one at
 * once: the router, and all that it draws anew, only hears of it after that frame.
 */
export const IN_FRONT = { contentVisibility: 'visible', visibility: 'inherit', zIndex: 0 } as const
export const COVERED = { contentVisibility: 'hidden', visibility: 'inherit', zIndex: -1 } as const
/**
 * Not opened yet. Each measurement on a covered page costs the browser far more than here. React only writes values that
 * change, so none is that of the page in front.
 */
export const BUILT_AHEAD = { contentVisibility: 'initial', visibility: 'hidden', zIndex: -1 } as const
/** An older browser draws such a page all the same, beneath the one in front. It must not take the focus there. */
export const DRAWS_UNSEEN = !CSS.supports('content-visibility', 'hidden')

function place(id: string, style: typeof IN_FRONT | typeof COVERED): boolean {
  const page = document.getElementById(id)
  if (page) Object.assign(page.style, style)
  pageChanged()
  return page !== null
}

export const pageShown = createSignal()

/** Shows a page that was built ahead, if it stands. */
export function showPage(id: string): boolean {
  const stands = place(id, IN_FRONT)
  if (stands) pageShown.emit()
  return stands
}

export function leavePage(page: string, other: string, leave: () => void): () => void {
  if (place(other, IN_FRONT)) place(page, COVERED)
  return whenAnswered(leave)
}
