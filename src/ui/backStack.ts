import { notePageChange } from '@/platform/doubleTap'
import { onSystemBack } from '@/platform/systemBack'

interface Taker {
  goBack: () => void
}

/**
 * Handlers of the back action: first those of the pages, then those of the layers in the order in which they opened.
 * Only the last handler in the list runs.
 */
const takers: Taker[] = []
let stopListening: (() => void) | undefined

/** Hands the system's back action to the layer that opened last, or else to the page. */
export function runBackAction(): void {
  takers.at(-1)?.goBack()
}

/** Gives the system's back action to a layer, until the returned function is called. */
export function onBackAction(action: () => void): () => void {
  const layer = { goBack: action }
  takers.push(layer)
  notePageChange()
  const giveBack = listen(layer)
  return () => {
    notePageChange()
    giveBack()
  }
}

/**
 * Gives the system's back action to a page, until the returned function is called. A layer over the page, such as a
 * dialog, always comes first.
 */
export function onPageBackAction(action: () => void): () => void {
  const page = { goBack: action }
  takers.unshift(page)
  return listen(page)
}

function listen(taker: Taker): () => void {
  stopListening ??= onSystemBack(runBackAction)
  return () => {
    takers.splice(takers.indexOf(taker), 1)
    if (takers.length > 0) return
    stopListening?.()
    stopListening = undefined
  }
}
