import { updatePlayer } from '@/events/service/entries'
import { campaignsAvailable, listMyCrusadeEntries } from '@/events/service/reads'
import type { Roster } from '../records'
import { snapshotOf } from './snapshot'

async function publish(userId: string | undefined, roster: Roster): Promise<number> {
  const snapshot = snapshotOf(roster)
  if (!userId || !snapshot || !(await campaignsAvailable())) return 0
  const { data } = await listMyCrusadeEntries(userId)
  let updated = 0
  for (const { id, crusade } of data ?? []) {
    if (crusade.rosterId !== roster.id) continue
    const { error } = await updatePlayer(id, { crusade: snapshot })
    if (error === null) updated++
  }
  return updated
}

let last: Promise<unknown> = Promise.resolve()

/**
 * Shows the force as it is now in the player's events, and answers in how many. One run after the other, so that the
 * newest force stays.
 */
export function publishForceSnapshot(userId: string | undefined, roster: Roster): Promise<number> {
  const run = last.then(() => publish(userId, roster))
  last = run.catch(() => {})
  return run
}
