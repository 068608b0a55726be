/**
 * The smallest step of a mouse wheel, in pixels. A touchpad starts with smaller steps, and can scroll sideways itself.
 */
const NOTCH = 50

function turn(event: WheelEvent): void {
  const { currentTarget: row, cancelable, ctrlKey, deltaX, deltaY } = event
  if (!(row instanceof HTMLElement) || !cancelable || ctrlKey || deltaX || Math.abs(deltaY) < NOTCH) return
  const before = row.scrollLeft
  row.scrollLeft += deltaY
  if (row.scrollLeft !== before) event.preventDefault()
}

/** The `ref` of a row that scrolls sideways: the mouse wheel scrolls it, and the page once it has reached its end. */
export function sidewaysWheel(row: unknown): void {
  if (row instanceof HTMLElement) row.addEventListener('wheel', turn, { passive: false })
}
