import type { GestureResponderEvent } from 'react-native'
import { scrollerOf } from './browser/scrollerOf'

/** So long after a tap, the page may still answer it. */
const HOLD_MS = 1000

/** The player goes on. What the wheel scrolls can't be told from what the browser does to follow the page. */
const MOVES = ['pointerdown', 'wheel']

const topOf = (element: Element) => element.getBoundingClientRect().top

function hold(button: Element): void {
  const scroller = scrollerOf(button)
  if (!scroller?.firstElementChild) return
  let top = topOf(button)
  let offset = scroller.scrollTop
  // It hears of the page's new height before that is painted.
  const growth = new ResizeObserver(() => {
    if (!button.getClientRects().length) return growth.disconnect()
    const moved = topOf(button) - top
    // The browser by itself may have followed a part of the way. Whoever scrolls moves the button the other way, and means it.
    if (moved && (scroller.scrollTop - offset) * moved >= 0) scroller.scrollTop += moved
    top = topOf(button)
    offset = scroller.scrollTop
  })
  growth.observe(scroller.firstElementChild)
  const end = new AbortController()
  const letGo = () => {
    growth.disconnect()
    end.abort()
  }
  setTimeout(letGo, HOLD_MS)
  for (const move of MOVES)
    addEventListener(move, letGo, { signal: end.signal, capture: true, passive: true })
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
