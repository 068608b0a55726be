import { useNavigationState } from 'expo-router/react-navigation'
import type { CSSProperties, ReactNode } from 'react'
import { COVERED, DRAWS_UNSEEN, IN_FRONT } from '@/platform/stackedPages.web'

interface TabPageProps {
  id: string
  children: ReactNode
}

/** The pages of the other tabs lie beneath the shown one: neither the keyboard nor a screen reader goes there. */
export function TabPage({ id, children }: TabPageProps) {
  // Also while a page lies over all tabs, which is to find this one in its place when it goes.
  const inFront = useNavigationState(({ index, routes }) => routes[index]?.key === id)
  return (
    <div id={id} inert={DRAWS_UNSEEN && !inFront} style={inFront ? FRONT_PAGE : COVERED_PAGE}>
      {children}
    </div>
  )
}

const PAGE: CSSProperties = { flex: 1, minHeight: 0, display: 'flex', flexDirection: 'column' }
const FRONT_PAGE = { ...PAGE, ...IN_FRONT }
const COVERED_PAGE = { ...PAGE, ...COVERED }
