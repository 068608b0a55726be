import { updatePlayer } from '@/events/service/entries'
import { campaignsAvailable, listMyCrusadeEntries } from '@/events/service/reads'
import type { Roster } from '../records'
import { snapshotOf } from './snapshot'

async function publish(userId: string | undefined, roster: Roster, isCorrection: boolean): Promise<number> {
  const snapshot = snapshotOf(roster)
  if (!userId || !snapshot || !(await campaignsAvailable())) return 0
  const { data } = await listMyCrusadeEntries(userId)
  let updated = 0
  for (const { id, crusade } of data ?? []) {
    if (crusade.rosterId !== roster.id) continue
    // Don't overwrite a later battle that another device has published.
    if (isCorrection && crusade.battles > snapshot.battles) continue
    const { error } = await updatePlayer(id, { crusade: snapshot })
    if (error === null) updated++
  }
  return updated
}

let last: Promise<unknown> = Promise.resolve()

/**
 * Updates the force in the player's events, and returns in how many. Updates run one after another, so that the newest
 * one wins. A correction never overwrites a later battle.
 */
export function publishForceSnapshot(
  userId: string | undefined,
  roster: Roster,
  isCorrection = false,
): Promise<number> {
  const run = last.then(() => publish(userId, roster, isCorrection))
  last = run.catch(() => {})
  return run
}
