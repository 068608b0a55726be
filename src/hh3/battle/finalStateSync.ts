import { exhaustiveRecord, withFields } from '@/basics/fields'
import { asRecord, asText, isNumber } from '@/basics/readers'
import type { ChannelClient } from '@/battle/channel'
import type { TextQueue } from '@/platform/textQueue'
import { createHH3BattleLink } from './battleLink'
import { readHH3Session } from './readSession'
import type { HH3BattleSession, HH3Side } from './records'
import { covers, readSyncState, type SyncedBattle, withoutKnownSteps } from './sync'

// When one of two linked phones ends the battle, the other one may not hear of it. So a phone that has ended the battle
// stays in the room for a while: it sends the final state to the other phone, and adds that phone's late changes to its
// record.

const KEY = 'quorvel.hh3battleLast.v1'
/** How long to wait for the other player to end the battle. */
const WAIT_MS = 60 * 60_000
/**
 * How long to stay in the room once both phones have the same final state, so that the other phone learns of it too.
 */
const PARTING_MS = 60_000

export type AmendRecord = (id: string, session: HH3BattleSession) => void

export interface EndedBattle extends SyncedBattle {
  as: HH3Side
  room: string
  /** The record's id, unless the battle was given up. */
  record?: string
}

interface Last extends EndedBattle {
  device: string
  until: number
}

function readLast(text: string | null | undefined): Last | undefined {
  try {
    const stored = asRecord(JSON.parse(text ?? 'null')) ?? {}
    const { as, until } = stored
    const [room, device] = [asText(stored.room), asText(stored.device)]
    const session = readHH3Session(stored.session, true)
    if (!session || (as !== 0 && as !== 1) || !room || !device || !isNumber(until)) return
    return exhaustiveRecord<Last>({
      session,
      sync: readSyncState(asRecord(stored.sync) ?? {}),
      as,
      room,
      device,
      until: until as number,
      record: asText(stored.record),
    })
  } catch {
    return
  }
}

export function createHH3FinalStateSync(queue: TextQueue, client: ChannelClient, amend: AmendRecord) {
  let last: Last | undefined
  let timer: ReturnType<typeof setTimeout> | undefined

  const link = createHH3BattleLink(client, {
    current: () => last,
    adopt({ session, sync }) {
      if (!last) return
      // Leave if the room has another battle now.
      if (session.id !== last.session.id) return leave()
      keep({ ...last, session, sync })
      if (last.record) amend(last.record, session)
    },
    onKnown(version, hasEnded) {
      if (!last) return
      const { sync, until } = last
      last = { ...last, sync: withoutKnownSteps(sync, version) }
      const end = Date.now() + PARTING_MS
      if (hasEnded && end < until && covers(version, sync) && covers(sync, version))
        keep({ ...last, until: end })
    },
  })

  /**
   * Stores the ended battle until the time in `next.until`, or deletes it if `next` is undefined. The timer isn't
   * restarted while `until` stays the same, so later changes to the phone's clock don't matter.
   */
  function keep(next: Last | undefined): void {
    const isTimed = next !== undefined && next.until === last?.until
    last = next
    queue.put(KEY, next ? () => JSON.stringify(next) : null)
    if (isTimed) return
    clearTimeout(timer)
    if (next) timer = setTimeout(leave, next.until - Date.now())
  }

  function leave(): void {
    link.leave()
    keep(undefined)
  }

  void queue
    .read([KEY])
    .then(([text]) => {
      const stored = readLast(text)
      if (!stored || last) return
      if (stored.until <= Date.now()) {
        leave()
        return
      }
      keep(stored)
      link.enter(stored.room, stored.as, stored.device)
    })
    .catch(() => {})

  return {
    begin(ended: EndedBattle, device: string): void {
      link.leave()
      keep(withFields<Last>({ ...ended, device, until: Date.now() + WAIT_MS }))
      if (ended.record) amend(ended.record, ended.session)
      link.enter(ended.room, ended.as, device)
    },
    /** The battle that this phone has ended in this room, while it still waits there for the other player. */
    endedIn: (room: string): EndedBattle | undefined => (last?.room === room ? last : undefined),
    /**
     * Stops syncing the battle that this phone has ended in the room. Call this before the phone enters the room again.
     */
    leave(room: string): void {
      if (last?.room === room) leave()
    },
    stop(): void {
      clearTimeout(timer)
      link.leave()
    },
  }
}
