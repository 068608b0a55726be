import { CommunityScreen as CommunityPage } from '@/community/screens/CommunityScreen'
import { ClubScreen as ClubPage } from '@/community/screens/clubs/ClubScreen'
import { type CommunityGame, CommunityGameContext } from '@/community/screens/game'
import { PlayerScreen as PlayerPage } from '@/community/screens/PlayerScreen'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { ArmiesHead, ArmyRow } from './ArmiesTab'
import { FeedCard } from './FeedCard'
import { FriendListsPanel } from './FriendListsPanel'
import { SharedListsPanel } from './SharedListsPanel'

export { SharedGameErrorPage, SharedGameScreen } from './SharedGameScreen'

const game: CommunityGame = {
  useLog: () => useBattles((state) => state.battles),
  FeedCard,
  SharedListsPanel,
  FriendListsPanel,
  ArmiesHead,
  ArmyRow,
}

export const CommunityScreen = () => (
  <CommunityGameContext value={game}>
    <CommunityPage />
  </CommunityGameContext>
)

export const ClubScreen = () => (
  <CommunityGameContext value={game}>
    <ClubPage />
  </CommunityGameContext>
)

export const PlayerScreen = () => (
  <CommunityGameContext value={game}>
    <PlayerPage />
  </CommunityGameContext>
)
