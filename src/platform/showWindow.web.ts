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
  // A layer may lie in a window of its own.
  const parts = document.querySelectorAll<HTMLElement>(`[id^="${id}"]`)
  for (const part of parts) {
    Object.assign(part.style, { display: 'flex', visibility: 'visible' })
    const kind = part.dataset.motion as keyof typeof MOTIONS | undefined
    if (kind) motionOf(part, kind)
    else if (part.id !== id) part.animate(MOTIONS.fade, FADE_MS)
  }
  return parts.length > 0
}
