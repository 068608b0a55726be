const MOVING: KeyframeAnimationOptions = { duration: 300, easing: 'ease-out', fill: 'both' }
const MOTIONS = {
  fade: [{ opacity: 0 }, { opacity: 1 }],
  slide: [{ transform: 'translateY(100%)' }, { transform: 'none' }],
}

/** The element's way into view; one that is under way goes on. */
export const motionOf = (element: HTMLElement, kind: keyof typeof MOTIONS): Animation =>
  element.getAnimations()[0] ?? element.animate(MOTIONS[kind], MOVING)

export function showWindow(id: string): boolean {
  const frame = document.getElementById(id)
  const kind = frame?.dataset.motion as keyof typeof MOTIONS | undefined
  if (!frame || !kind) return false
  frame.style.display = 'flex'
  motionOf(frame, kind)
  return true
}
