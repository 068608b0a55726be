import { pageChanged } from './doubleTap'

const MOVING: KeyframeAnimationOptions = { duration: 300, easing: 'ease-out', fill: 'both' }
const FADE_MS = 200
const MOTIONS = {
  fade: [{ opacity: 0 }, { opacity: 1 }],
  slide: [{ transform: 'translateY(100%)' }, { transform: 'none' }],
}

/** The element's way into view; one that is under way goes on. */
export const motionOf = (element: HTMLElement, kind: keyof typeof MOTIONS): Animation =>
  element.getAnimations()[0] ?? element.animate(MOTIONS[kind], MOVING)

export function showWindow(id: string): boolean {
  const window = document.getElementById(id)
  // It may lie in a window of its own.
  const layer = document.getElementById(`${id}-layer`)
  if (window) {
    Object.assign(window.style, { display: 'flex', visibility: '' })
    const kind = window.dataset.motion as keyof typeof MOTIONS | undefined
    if (kind) motionOf(window, kind)
  }
  if (layer) {
    layer.style.visibility = 'visible'
    layer.animate(MOTIONS.fade, FADE_MS)
  }
  if (!window && !layer) return false
  pageChanged()
  return true
}
