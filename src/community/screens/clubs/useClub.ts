import { createContext, use } from 'react'
import type { ClubMembership, ClubPage } from '@/community/clubPage'
import type { LoadedPage } from '@/community/useLoadedPage'

/** The club of the page, the reader's role in it, and the actions of the page. */
export interface ClubView extends ClubPage, ClubMembership {
  userId: string | undefined
  page: LoadedPage<ClubPage>
}

export const ClubContext = createContext<ClubView | null>(null)

export function useClub(): ClubView {
  const view = use(ClubContext)
  if (!view) throw new Error('A club’s section is used outside its page')
  return view
}
