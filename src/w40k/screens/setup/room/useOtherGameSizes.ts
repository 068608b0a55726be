import { type GameSize, otherGameSizes } from '@/w40k/battle/room/gameSizes'
import { playedGameType } from '@/w40k/battle/setup/setup'
import { useSetup } from '../SetupProvider'
import { useRoom } from './RoomProvider'

/** What other phones of the room are set to, where it isn't what this one is. */
export function useOtherGameSizes(): GameSize[] {
  const announced = useRoom(({ seatSizes }) => seatSizes)
  const { size, gameType } = useSetup((setup) => ({
    size: setup.choices.pointsLimit,
    gameType: playedGameType(setup),
  }))
  return otherGameSizes(announced.values(), { size, gameType })
}
