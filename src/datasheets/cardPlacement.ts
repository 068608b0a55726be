// Places a rule card beside what was tapped.

export interface Rect {
  x: number
  y: number
  width: number
  height: number
}

export interface CardLayer {
  /** The layer's top edge, in window coordinates. */
  top: number
  height: number
  windowWidth: number
  /** Safe-area insets at the top and bottom. `below` is the distance from the layer's bottom to the screen's. */
  insetTop: number
  insetBottom: number
  below: number
}

export interface Placement {
  left: number
  width: number
  maxHeight: number
  top?: number
  bottom?: number
}

const MARGIN = 12
const MAX_WIDTH = 300
const GAP = 6
const LEAST_ROOM = 120

/** Places a card below what was tapped, or above it if there is more room. */
export function placeCard(anchor: Rect | null, layer: CardLayer): Placement {
  const { height, windowWidth } = layer
  const topMargin = MARGIN + Math.max(0, layer.insetTop - layer.top)
  const bottomMargin = MARGIN + Math.max(0, layer.insetBottom - layer.below)
  const width = Math.min(MAX_WIDTH, windowWidth - 2 * MARGIN)
  if (!anchor) {
    return { left: MARGIN, width, top: topMargin, maxHeight: height - topMargin - bottomMargin }
  }
  const centred = anchor.x + anchor.width / 2 - width / 2
  const left = Math.min(Math.max(centred, MARGIN), windowWidth - width - MARGIN)
  const start = anchor.y - layer.top
  const end = start + anchor.height
  const held = (edge: number, least: number, other: number) =>
    Math.min(Math.max(edge, least), height - other - LEAST_ROOM)
  if (height - end - GAP - bottomMargin >= start - GAP - topMargin) {
    const top = held(end + GAP, topMargin, bottomMargin)
    return { left, width, top, maxHeight: height - top - bottomMargin }
  }
  const bottom = held(height - start + GAP, bottomMargin, topMargin)
  return { left, width, bottom, maxHeight: height - bottom - topMargin }
}
