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

/** The card of a game that has other scores now. What the player has taken off stays off. */
async function updateCard(battle: BattleRecord, userId: string): Promise<void> {
  const share = (await listMyShares(userId)).data?.get(battle.id)
  if (!share) return
  const { id: gameKey, venueId, eventId } = battle
  const { visibility, clubId } = share
  await shareGame({ gameKey, visibility, clubId, payload: gamePayloadFor(battle), venueId, eventId })
}

/** Nothing tells of a failure: the game can be shared from its summary. */
const start =
  (work: typeof share) =>
  (battle: BattleRecord, userId: string | undefined): void => {
    if (!userId) return
    const before = pendingAutoShare(battle.id)
    running.set(
      battle.id,
      before.then(() => work(battle, userId)).catch(() => {}),
    )
  }

export const autoShareFinishedGame = start(share)
export const updateSharedGame = start(updateCard)

/** Resolves once a share that the end of this game has started is over. */
export function pendingAutoShare(gameKey: string): Promise<void> {
  return running.get(gameKey) ?? Promise.resolve()
}
