import { account } from '@/account/identity'
import { listMyShares, shareGame } from '@/community/service/feed'
import { shareEachGameOn } from '@/community/service/profiles'
import { serviceUnreachableText } from '@/events/service/answers'
import type { TextStore } from '@/platform/textStore'
import { createOutbox } from '../public/outbox'
import type { BattleRecord } from '../records'
import { gamePayloadFor } from './sharedGame'

// Shares games with the player's friends as they end, if the player has asked for that.

const running = new Map<string, Promise<void>>()

/** Shares a finished game. Like `updateCard`, returns whether the service was reached. */
async function share(battle: BattleRecord, userId: string): Promise<boolean> {
  const isOn = await shareEachGameOn(userId)
  if (!isOn) return isOn === false
  const { data: shares } = await listMyShares(userId)
  if (!shares || shares.has(battle.id)) return shares !== null
  const { id: gameKey, venueId, eventId } = battle
  const card = { gameKey, visibility: 'friends', payload: gamePayloadFor(battle), venueId, eventId } as const
  return (await shareGame(card)).error !== serviceUnreachableText()
}

/** Updates the card of a game whose scores have changed. A card that the player has removed isn't made again. */
async function updateCard(battle: BattleRecord, userId: string): Promise<boolean> {
  const { data: shares } = await listMyShares(userId)
  const share = shares?.get(battle.id)
  if (!share) return shares !== null
  const { id: gameKey, venueId, eventId } = battle
  const { visibility, clubId } = share
  const card = { gameKey, visibility, clubId, payload: gamePayloadFor(battle), venueId, eventId }
  return (await shareGame(card)).error !== serviceUnreachableText()
}

/** Shares finished games, and updates them if scores change. Retries only if the service couldn't be reached. */
export function createAutoSharer(storage: TextStore, log: () => readonly BattleRecord[]) {
  const sender = (work: typeof share, key: string) =>
    createOutbox(
      storage,
      log,
      async (battle) => {
        // Offline, the session can expire while its user is still known. The game is then shared later.
        const id = account.getState().session?.user.id
        return id !== undefined && work(battle, id)
      },
      key,
    )
  const ended = sender(share, 'quorvel.unsharedBattles.v1')
  const rescored = sender(updateCard, 'quorvel.oldCards.v1')
  const start =
    ({ tell }: typeof ended) =>
    (battle: BattleRecord): void => {
      if (!account.getState().cachedId) return
      const before = pendingAutoShare(battle.id)
      running.set(
        battle.id,
        before.then(() => tell(battle)).catch(() => {}),
      )
    }
  return {
    shareFinished: start(ended),
    updateShared: start(rescored),
    async shareAgain(): Promise<void> {
      await ended.tellAgain()
      await rescored.tellAgain()
    },
  }
}

/** Resolves once the automatic sharing of this game is over, if any was started. */
export function pendingAutoShare(gameKey: string): Promise<void> {
  return running.get(gameKey) ?? Promise.resolve()
}
