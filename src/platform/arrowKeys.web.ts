import type { KeyboardEvent } from 'react'

const ARROW_DIRECTIONS: ReadonlyMap<string, readonly [right: number, up: number]> = new Map([
  ['ArrowLeft', [-1, 0]],
  ['ArrowRight', [1, 0]],
  ['ArrowDown', [0, -1]],
  ['ArrowUp', [0, 1]],
])

/** Props that let arrow keys move what a finger can drag, one step for each press. */
export const arrowKeys = (move: (right: number, up: number) => void) => ({
  role: 'slider' as const,
  tabIndex: 0 as const,
  onKeyDown(event: KeyboardEvent) {
    const way = ARROW_DIRECTIONS.get(event.key)
    // Leave arrow keys with a modifier key to the browser, for example to go back a page.
    if (!way || event.altKey || event.ctrlKey || event.metaKey) return
    // Keeps the page from scrolling.
    event.preventDefault()
    move(...way)
  },
})
