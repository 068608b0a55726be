/**
 * Keeps the browser from scrolling while `dragging` holds. It asks only those who listened before the finger came
 * down, so this is called when the view is mounted. Returns the function that ends it.
 */
export function holdTouches(view: unknown, dragging: () => boolean): () => void {
  if (!(view instanceof HTMLElement)) return () => {}
  const keepStill = (event: TouchEvent) => {
    if (dragging() && event.cancelable) event.preventDefault()
  }
  view.addEventListener('touchmove', keepStill, { passive: false })
  return () => view.removeEventListener('touchmove', keepStill)
}
