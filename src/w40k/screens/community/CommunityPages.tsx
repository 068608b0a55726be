/*
 * Connects the community pages, which know nothing of a particular game, to this one. The three
 * wrappers render a page inside a context that carries one shared adapter, and through it the page
 * gets this game's battle log, feed card, list panels and army rows.
 */
import { CommunityScreen as CommunityPage } from '@/community/screens/CommunityScreen'
import { ClubScreen as ClubPage } from '@/community/screens/clubs/ClubScreen'
import { type CommunityGameAdapter, CommunityGameAdapterContext } from '@/community/screens/game'
import { PlayerScreen as PlayerPage } from '@/community/screens/PlayerScreen'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { ClubArmiesHead, ClubArmyRow } from './ArmiesTab'
import { FeedCard } from './FeedCard'
import { FriendListsPanel } from './FriendListsPanel'
import { SharedListsPanel } from './SharedListsPanel'

export { SharedGameErrorPage, SharedGameScreen } from './SharedGameScreen'

/**
 * Created once for the module, so the context value keeps its identity when a wrapper renders
 * again.
 */
const game: CommunityGameAdapter = {
  // This is a hook, so a page must call it unconditionally while rendering.
  useLog: () => useBattles((state) => state.battles),
  FeedCard,
  SharedListsPanel,
  FriendListsPanel,
  ArmiesHead: ClubArmiesHead,
  ArmyRow: ClubArmyRow,
}

export const CommunityScreen = () => (
  <CommunityGameAdapterContext value={game}>
    <CommunityPage />
  </CommunityGameAdapterContext>
)

export const ClubScreen = () => (
  <CommunityGameAdapterContext value={game}>
    <ClubPage />
  </CommunityGameAdapterContext>
)

export const PlayerScreen = () => (
  <CommunityGameAdapterContext value={game}>
    <PlayerPage />
  </CommunityGameAdapterContext>
)
