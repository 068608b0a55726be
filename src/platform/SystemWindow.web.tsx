import { type CSSProperties, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import type { ModalProps } from 'react-native'

const MOTION_MS = 300
const MOTIONS = {
  fade: [{ opacity: 0 }, { opacity: 1 }],
  slide: [{ transform: 'translateY(100%)' }, { transform: 'none' }],
}

/**
 * A window above the page; only one is open at a time. The library's own comes into view in three steps, and a slow
 * phone paints each of them.
 */
export function SystemWindow({ visible = true, transparent, animationType, children }: ModalProps) {
  const motion = MOTIONS[animationType as keyof typeof MOTIONS]
  const frame = useRef<HTMLDivElement>(null)
  const [isLeaving, setLeaving] = useState(false)
  const [wasVisible, setWasVisible] = useState(visible)
  if (visible !== wasVisible) {
    setWasVisible(visible)
    setLeaving(!visible && motion !== undefined)
  }
  const isThere = visible || isLeaving

  useLayoutEffect(() => {
    if (!motion || !isThere) return
    const direction = visible ? 'normal' : 'reverse'
    const moving = frame.current?.animate(motion, {
      duration: MOTION_MS,
      easing: 'ease-out',
      fill: 'forwards',
      direction,
    })
    moving?.finished.then(
      () => setLeaving(false),
      () => {},
    )
    return () => moving?.cancel()
  }, [motion, visible, isThere])

  // After the effects of what it holds, which may take the focus.
  useEffect(() => (visible ? keepFocus(frame.current) : undefined), [visible])

  if (!isThere) return null
  return createPortal(
    <div ref={frame} style={visible ? FRAME : LEAVING_FRAME}>
      <div {...EDGE} />
      <div aria-modal role="dialog" style={transparent ? CONTENT : OPAQUE_CONTENT}>
        {children}
      </div>
      <div {...EDGE} />
    </div>,
    windows(),
  )
}

let host: HTMLElement | undefined

/** All windows stand in one element: React tells each new one of every kind of event. */
function windows(): HTMLElement {
  if (!host?.isConnected) host = document.body.appendChild(document.createElement('div'))
  return host
}

/** The keyboard goes round in the window, from its last place to the first and back. */
function keepFocus(frame: HTMLElement | null): (() => void) | undefined {
  const content = frame?.children[1]
  if (!content) return
  const enter = (fromEnd: boolean) => {
    const places = [...content.querySelectorAll<HTMLElement>(PLACES)]
    if (fromEnd) places.reverse()
    places.some((place) => {
      place.focus()
      return document.activeElement === place
    })
  }
  const keep = () => {
    const now = document.activeElement
    if (!content.contains(now)) enter(now === frame.firstElementChild)
  }
  keep()
  document.addEventListener('focusin', keep)
  return () => document.removeEventListener('focusin', keep)
}

const PLACES = 'button, a[href], input, textarea, select, [tabindex]'

const FRAME: CSSProperties = {
  position: 'fixed',
  inset: 0,
  zIndex: 9999,
  display: 'flex',
  flexDirection: 'column',
}
const LEAVING_FRAME: CSSProperties = { ...FRAME, pointerEvents: 'none' }
/** Takes the focus on its way out of the window. */
const EDGE = { tabIndex: 0, style: { outline: 'none' } }
const CONTENT: CSSProperties = { flex: 1, minHeight: 0, display: 'flex', flexDirection: 'column' }
const OPAQUE_CONTENT: CSSProperties = { ...CONTENT, backgroundColor: 'white' }
