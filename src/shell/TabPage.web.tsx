import { useNavigationState } from 'expo-router/react-navigation'
import { type CSSProperties, type ReactNode, useState } from 'react'
import {
  COVERED_PAGE_STYLE,
  DRAWS_COVERED_PAGES,
  PREPARED_PAGE_STYLE,
  VISIBLE_PAGE_STYLE,
} from '@/platform/stackedPages.web'
import { PageOpeningProvider } from '@/ui/pageOpening'

interface TabPageProps {
  id: string
  children: ReactNode
}

/** The pages of the other tabs lie beneath the shown one: neither the keyboard nor a screen reader goes there. */
export function TabPage({ id, children }: TabPageProps) {
  // Stays true while another page covers all tabs, so that this tab is still in its place when that page closes.
  const inFront = useNavigationState(({ index, routes }) => routes[index]?.key === id)
  const [wasInFront, setWasInFront] = useState(inFront)
  if (inFront && !wasInFront) setWasInFront(true)
  const style = inFront ? FRONT_PAGE : wasInFront ? COVERED_PAGE : PAGE_AHEAD
  return (
    <div id={id} inert={DRAWS_COVERED_PAGES && !inFront} style={style}>
      <PageOpeningProvider inFront={inFront}>{children}</PageOpeningProvider>
    </div>
  )
}

const PAGE: CSSProperties = { flex: 1, minHeight: 0, display: 'flex', flexDirection: 'column' }
const FRONT_PAGE = { ...PAGE, ...VISIBLE_PAGE_STYLE }
const COVERED_PAGE = { ...PAGE, ...COVERED_PAGE_STYLE }
const PAGE_AHEAD = { ...PAGE, ...PREPARED_PAGE_STYLE }
