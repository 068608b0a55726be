import { createContext, use } from 'react'
import type { ClubPage, ClubViewer } from '@/community/clubPage'
import type { OpenServicePage } from '@/community/useServicePage'

/** The club of the page, the reader's role in it, and the actions of the page. */
export interface ClubView extends ClubPage, ClubViewer {
  userId: string | undefined
  page: OpenServicePage<ClubPage>
}

export const ClubContext = createContext<ClubView | null>(null)

export function useClub(): ClubView {
  const view = use(ClubContext)
  if (!view) throw new Error('A club’s section is used outside its page')
  return view
}
