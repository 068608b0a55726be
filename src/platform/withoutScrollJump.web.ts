import type { GestureResponderEvent } from 'react-native'
import { scrollerOf } from './browser/scrollerOf'

/** How long after a tap the page may still change in response. */
const HOLD_MS = 1000

/**
 * Events after which the pressed button is no longer kept in its place on the screen. The mouse wheel is one, since its
 * scrolling can't be told apart from the browser's own scroll anchoring.
 */
const RELEASE_EVENTS = ['pointerdown', 'wheel']

const topOf = (element: Element) => element.getBoundingClientRect().top

function hold(button: Element): void {
  const scroller = scrollerOf(button)
  if (!scroller?.firstElementChild) return
  let top = topOf(button)
  let offset = scroller.scrollTop
  // Observes the page's height, and is called before a change is painted.
  const growth = new ResizeObserver(() => {
    if (!button.getClientRects().length) return growth.disconnect()
    const moved = topOf(button) - top
    // Scroll the pressed button back to its place, unless the player has scrolled: then `scrollTop` and the button move
    // in opposite directions.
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
  for (const move of RELEASE_EVENTS)
    addEventListener(move, letGo, { signal: end.signal, capture: true, passive: true })
}

/**
 * Keeps a pressed button under the finger if the page above it changes. `Pressable` already does this for checkboxes
 * and other choices.
 */
export const withoutScrollJump =
  (press: (event: GestureResponderEvent) => void) =>
  (event: GestureResponderEvent): void => {
    hold(event.currentTarget as unknown as Element)
    press(event)
  }
