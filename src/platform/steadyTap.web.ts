import type { GestureResponderEvent } from 'react-native'

/** So long after a tap, the page may still answer it. */
const HOLD_MS = 1000

/** The player's finger or wheel. */
const SCROLLS = ['pointercancel', 'wheel']

const scrollerOf = (element: Element): HTMLElement | undefined => {
  for (let at = element.parentElement; at; at = at.parentElement)
    if (/auto|scroll/.test(getComputedStyle(at).overflowY)) return at
  return undefined
}

const topOf = (element: Element) => element.getBoundingClientRect().top

let letGo = () => {}

/** Browsers by themselves keep the topmost thing in its place, or what they take for it, and some nothing. */
function hold(button: Element): void {
  letGo()
  const scroller = scrollerOf(button)
  const content = scroller?.firstElementChild
  if (!content) return
  const look = () => ({ seen: topOf(button), onPage: topOf(button) - topOf(content) })
  let before = look()
  const observer = new ResizeObserver(() => {
    if (!button.getClientRects().length) return letGo()
    const now = look()
    const pushed = now.onPage - before.onPage
    const scrolled = pushed - (now.seen - before.seen)
    // Whoever scrolls meanwhile means it.
    if (pushed && Math.abs(scrolled) < 1) scroller.scrollTop += pushed
    before = look()
  })
  const end = () => letGo()
  const timer = setTimeout(end, HOLD_MS)
  letGo = () => {
    clearTimeout(timer)
    observer.disconnect()
    scroller.style.overflowAnchor = ''
    for (const scrolls of SCROLLS) removeEventListener(scrolls, end)
  }
  scroller.style.overflowAnchor = 'none'
  observer.observe(content)
  for (const scrolls of SCROLLS) addEventListener(scrolls, end)
}

/**
 * What was tapped stays under the finger while something above it comes or goes in answer. Ticks, switches and choices do
 * so by themselves, other buttons that are pressed again and again say so.
 */
export const steadyTap =
  (press: (event: GestureResponderEvent) => void) =>
  (event: GestureResponderEvent): void => {
    hold(event.currentTarget as unknown as Element)
    press(event)
  }
