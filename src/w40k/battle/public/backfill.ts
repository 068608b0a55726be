import { submitGameStats } from '@/events/service/gameStats'
import type { TextStore } from '@/platform/textStore'
import type { BattleRecord } from '../records'
import type { createOutbox } from './outbox'
import { entersPublicStats, toStatsRow } from './publicGame'

/** Reports battles that the service has missed. Those with lists come first, since lists can't be added later. */
export async function reportMissedBattles(
  storage: TextStore,
  identity: string | null,
  battles: readonly BattleRecord[],
  { tellAgain }: ReturnType<typeof createOutbox>,
): Promise<void> {
  const untold = await tellAgain()
  if (!identity) return
  const older = battles.filter(({ id }) => !untold.has(id))
  await sendOlderGames(storage, identity, older)
}

/** Sends games that were logged before there were public statistics, once, without lists and names. */
export async function sendOlderGames(
  storage: TextStore,
  identity: string,
  battles: readonly BattleRecord[],
): Promise<void> {
  const key = `quorvel.statsBackfill.v3:${identity}`
  if (!battles.length || (await storage.get(key))) return
  const rows = battles.filter(entersPublicStats).map((battle) => ({
    ...toStatsRow(battle),
    playerA: undefined,
    playerB: undefined,
    eventName: undefined,
  }))
  if (await submitGameStats(rows)) await storage.set(key, new Date().toISOString())
}
