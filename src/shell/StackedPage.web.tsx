import {
  type CSSProperties,
  type FocusEvent,
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useRef,
} from 'react'
import { markStackingParent } from '@/platform/browser/layers'
import { PRESSABLE_SELECTOR, saveFocus } from '@/platform/keyboardFocus.web'
import {
  COVERED_PAGE_STYLE,
  DRAWS_COVERED_PAGES,
  PREPARED_PAGE_STYLE,
  VISIBLE_PAGE_STYLE,
} from '@/platform/stackedPages.web'

interface StackedPageProps {
  id: string
  inFront: boolean
  /** Rendered in advance, and not opened yet. */
  isAhead: boolean
  children: ReactNode
}

/** One page of a stack. When the player comes back to it, the focus is on what they pressed there. */
export function StackedPage({ id, inFront, isAhead, children }: StackedPageProps) {
  const page = useRef<HTMLDivElement>(null)
  const pressed = useRef<Element>(null)
  // Remember the focused element at once: the next page may take the focus before this page knows that it is covered.
  const follow = ({ target, currentTarget }: FocusEvent) => {
    if (target.matches(PRESSABLE_SELECTOR) && currentTarget.contains(target)) pressed.current = target
  }
  useLayoutEffect(() => markStackingParent(page.current), [])
  useEffect(() => (inFront ? undefined : saveFocus(pressed.current, page.current)), [inFront])
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only listens to events of its children
    <div
      id={id}
      ref={page}
      inert={DRAWS_COVERED_PAGES && !inFront}
      style={inFront ? FRONT_PAGE : isAhead ? PAGE_AHEAD : COVERED_PAGE}
      onFocus={follow}
    >
      {children}
    </div>
  )
}

const PAGE: CSSProperties = {
  position: 'absolute',
  inset: 0,
  display: 'flex',
  flexDirection: 'column',
}
const FRONT_PAGE = { ...PAGE, ...VISIBLE_PAGE_STYLE }
const COVERED_PAGE = { ...PAGE, ...COVERED_PAGE_STYLE }
const PAGE_AHEAD = { ...PAGE, ...PREPARED_PAGE_STYLE }
