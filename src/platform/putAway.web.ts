/**
 * Styles that hide a window but keep its layout: removing it from the layout costs the browser as much time as building
 * it.
 */
const HIDDEN_STYLE = CSS.supports('content-visibility', 'hidden')
  ? { contentVisibility: 'hidden', pointerEvents: 'none' }
  : { display: 'none' }
const SHOWN_STYLE = { contentVisibility: '', pointerEvents: '', display: '' }

/** Hides the window around this content at once, and makes it unreachable; the returned function brings it back. */
export function putAway(content: unknown): (() => void) | undefined {
  const window = content instanceof HTMLElement && content.closest<HTMLElement>('body > div > div')
  if (!window) return
  Object.assign(window.style, HIDDEN_STYLE)
  return () => void Object.assign(window.style, SHOWN_STYLE)
}
