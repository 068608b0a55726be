/**
 * Keeps the browser from scrolling while `dragging` returns true. Browsers only ask listeners that were added before
 * the touch began, so call this when the view is mounted. Returns the function that removes the listener.
 */
export function preventScrollWhile(view: unknown, dragging: () => boolean): () => void {
  if (!(view instanceof HTMLElement)) return () => {}
  const keepStill = (event: TouchEvent) => {
    if (dragging() && event.cancelable) event.preventDefault()
  }
  view.addEventListener('touchmove', keepStill, { passive: false })
  return () => view.removeEventListener('touchmove', keepStill)
}
