// The arithmetic of zooming and moving with fingers, in points; a view of scale 1 fits its frame.

const LIVE_SCALE = { least: 0.8, most: 7.5 }
const SETTLED_SCALE = { least: 1, most: 6 }
const RENDER_SCALE = { least: 1, most: 4 }
const RENDER_STEP = 0.01

export const DOUBLE_TAP_MS = 280

export interface Finger {
  pageX: number
  pageY: number
}

export interface FrameSize {
  width: number
  height: number
}

export interface ZoomView {
  scale: number
  x: number
  y: number
}

/** The positions of the fingers and the view at the moment when the number of fingers last changed. */
export interface PinchGrip {
  fingers: number
  view: ZoomView
  x: number
  y: number
  spread: number
}

export const FITTED_VIEW: ZoomView = { scale: 1, x: 0, y: 0 }

const held = (value: number, { least, most }: { least: number; most: number }) =>
  Math.min(Math.max(value, least), most)

/** The middle of the first two fingers and their distance, or the place of a single finger. */
function hold(touches: readonly Finger[]) {
  const [one, two] = touches
  if (!one) return { x: 0, y: 0, spread: 0 }
  if (!two) return { x: one.pageX, y: one.pageY, spread: 0 }
  return {
    x: (one.pageX + two.pageX) / 2,
    y: (one.pageY + two.pageY) / 2,
    spread: Math.hypot(two.pageX - one.pageX, two.pageY - one.pageY) || 1,
  }
}

export const pinchGripOf = (touches: readonly Finger[], view: ZoomView): PinchGrip => ({
  fingers: touches.length,
  view,
  ...hold(touches),
})

/** The view after the fingers moved; a single finger moves nothing while the view fits its frame. */
export function moveView(grip: PinchGrip, touches: readonly Finger[], now: ZoomView): ZoomView {
  const { x, y, spread } = hold(touches)
  const moved = { x: grip.view.x + x - grip.x, y: grip.view.y + y - grip.y }
  if (touches.length >= 2) {
    return { ...moved, scale: held(grip.view.scale * (spread / grip.spread), LIVE_SCALE) }
  }
  return touches.length === 1 && now.scale > 1 ? { ...moved, scale: now.scale } : now
}

/** The nearest view whose zoom is allowed and whose edges do not come inside the frame. */
export function nearestAllowedView(view: ZoomView, frame: FrameSize): ZoomView {
  const scale = held(view.scale, SETTLED_SCALE)
  const within = (offset: number, side: number) => {
    const most = (side * (scale - 1)) / 2
    return held(offset, { least: -most, most })
  }
  return { scale, x: within(view.x, frame.width), y: within(view.y, frame.height) }
}

/** The scale at which the content is rendered, so that it stays sharp. */
export function renderScaleFor(scale: number, current: number): number {
  const next = held(scale, RENDER_SCALE)
  return Math.abs(next - current) > RENDER_STEP ? next : current
}
