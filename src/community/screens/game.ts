import { type ComponentType, createContext, use } from 'react'
import type { ClubRoster, FeedItem, FriendEntry } from '../records'
import type { LoggedGame } from './player'

export interface SharedListsProps {
  userId: string
  onProblem: (error: string | undefined, retry?: () => void) => void
}

export interface FriendListsProps extends SharedListsProps {
  /** In the order in which they are shown. */
  friends: readonly FriendEntry[]
  title?: string
  /** If missing, the panel is hidden while there are no lists. */
  emptyText?: string
}

/** What the community's pages need from the game whose lists and battles players share. */
export interface CommunityGameAdapter {
  useLog: () => readonly LoggedGame[]
  FeedCard: ComponentType<{ item: FeedItem; tag?: string }>
  SharedListsPanel: ComponentType<SharedListsProps>
  FriendListsPanel: ComponentType<FriendListsProps>
  /** Heading above the army lists that a club keeps. */
  ArmiesHead: ComponentType
  ArmyRow: ComponentType<{ army: ClubRoster }>
}

export const CommunityGameAdapterContext = createContext<CommunityGameAdapter | null>(null)

export function useCommunityGameAdapter(): CommunityGameAdapter {
  const game = use(CommunityGameAdapterContext)
  if (!game) throw new Error('A page of the community is used without its game')
  return game
}
