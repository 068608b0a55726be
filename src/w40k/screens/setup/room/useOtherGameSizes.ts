import { type GameSize, otherGameSizes } from '@/w40k/battle/room/gameSizes'
import { playedGameType } from '@/w40k/battle/setup/setup'
import { useSetup } from '../SetupProvider'
import { useRoom } from './RoomProvider'

/** Game sizes of other phones in the room that differ from this one's. */
export function useOtherGameSizes(): GameSize[] {
  const announced = useRoom(({ seatSizes }) => seatSizes)
  const { size, gameType } = useSetup((setup) => ({
    size: setup.choices.pointsLimit,
    gameType: playedGameType(setup),
  }))
  return otherGameSizes(announced.values(), { size, gameType })
}
