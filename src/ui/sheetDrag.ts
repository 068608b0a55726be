// How a sheet answers a drag: distances in points, speeds in points per millisecond, times in milliseconds.

const START_DISTANCE = 4
const CLOSE_DISTANCE = 90
const CLOSE_SPEED = 0.75
const SLOWEST_CLOSE_SPEED = 0.6
const CLOSE_TIME = { least: 120, most: 320 }
const SCROLLED_OFFSET = 2

/** A sheet's height until it has been measured. */
export const ASSUMED_HEIGHT = 520

export interface SheetDrag {
  dx: number
  dy: number
  /** Speed downward. */
  vy: number
}

/** Whether a moving touch becomes a drag of the sheet, even if it began on a control. */
export const startsDrag = ({ dx, dy }: SheetDrag): boolean =>
  dy > START_DISTANCE && Math.abs(dy) > Math.abs(dx)

export const closesSheet = ({ dy, vy }: SheetDrag): boolean => dy > CLOSE_DISTANCE || vy > CLOSE_SPEED

/** How long the sheet takes to slide out of sight after it was let go. */
export function closeDuration(height: number, { dy, vy }: SheetDrag): number {
  const time = Math.max(0, height - dy) / Math.max(Math.abs(vy), SLOWEST_CLOSE_SPEED)
  return Math.min(Math.max(time, CLOSE_TIME.least), CLOSE_TIME.most)
}

/** Whether a list is not at its top: a drag then scrolls it instead of closing its sheet. */
export const isScrolled = (offset: number): boolean => offset > SCROLLED_OFFSET

export function onceCloser(action: () => void): () => void {
  let done = false
  return () => {
    if (done) return
    done = true
    action()
  }
}
