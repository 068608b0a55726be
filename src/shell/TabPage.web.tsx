import { useIsFocused } from 'expo-router'
import type { CSSProperties, ReactNode } from 'react'
import { COVERED, DRAWS_UNSEEN, IN_FRONT } from '@/platform/stackedPages.web'

interface TabPageProps {
  id: string
  children: ReactNode
}

/** The pages of the other tabs lie beneath the shown one: neither the keyboard nor a screen reader goes there. */
export function TabPage({ id, children }: TabPageProps) {
  const inFront = useIsFocused()
  return (
    <div id={id} inert={DRAWS_UNSEEN && !inFront} style={inFront ? FRONT_PAGE : COVERED_PAGE}>
      {children}
    </div>
  )
}

const PAGE: CSSProperties = { flex: 1, minHeight: 0, display: 'flex', flexDirection: 'column' }
const FRONT_PAGE = { ...PAGE, ...IN_FRONT }
const COVERED_PAGE = { ...PAGE, ...COVERED }
