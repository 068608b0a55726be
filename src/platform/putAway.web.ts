/** To take a window out of the page's layout costs the browser as much time as to build it. */
const AWAY = CSS.supports('content-visibility', 'hidden')
  ? { contentVisibility: 'hidden', pointerEvents: 'none' }
  : { display: 'none' }
const BACK = { contentVisibility: '', pointerEvents: '', display: '' }

/** Takes the window around this content out of sight and reach at once; the returned function brings it back. */
export function putAway(content: unknown): (() => void) | undefined {
  const window = content instanceof HTMLElement && content.closest<HTMLElement>('body > div > div')
  if (!window) return
  Object.assign(window.style, AWAY)
  return () => void Object.assign(window.style, BACK)
}
