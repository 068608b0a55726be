import { listMyShares, shareGame } from '@/community/service/feed'
import { communitySettingsAvailable } from '@/community/service/lookups'
import { shareEachGameOn } from '@/community/service/profiles'
import type { BattleRecord } from '../records'
import { gamePayloadFor } from './sharedGame'

/** Games go to the player's friends as they end, for players who have asked for that. */

const running = new Map<string, Promise<void>>()

async function share(battle: BattleRecord, userId: string): Promise<void> {
  if (!(await communitySettingsAvailable()) || !(await shareEachGameOn(userId))) return
  const { data: shares } = await listMyShares(userId)
  if (!shares || shares.has(battle.id)) return
  const { id: gameKey, venueId, eventId } = battle
  await shareGame({ gameKey, visibility: 'friends', payload: gamePayloadFor(battle), venueId, eventId })
}

/** Nothing tells of a failure: the game can be shared from its summary. */
export function autoShareFinishedGame(battle: BattleRecord, userId: string | undefined): void {
  if (userId)
    running.set(
      battle.id,
      share(battle, userId).catch(() => {}),
    )
}

/** Resolves once a share that the end of this game has started is over. */
export const pendingAutoShare = (gameKey: string): Promise<void> => running.get(gameKey) ?? Promise.resolve()
