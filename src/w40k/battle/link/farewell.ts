import { everyField } from '@/basics/fields'
import { randomText } from '@/basics/ids'
import { asRecord, asText, finite, keepOnly } from '@/basics/readers'
import type { Channels } from '@/battle/channel'
import { createRoomLink } from '@/battle/roomLink'
import { createTextQueue } from '@/platform/textQueue'
import type { TextStore } from '@/platform/textStore'
import type { BattleSession } from '../records'
import { gameChannel, isParting, partingMessage, WATCHING } from './liveSync'
import type { Seat } from './messages'
import type { Parting } from './partings'
import { asSeat } from './readers'
import { liveSnapshot } from './snapshot'
import { beginningOf } from './teamTracker'

/**
 * A phone that is away doesn't hear that the other one has left the battle. So who leaves stays in the room for a while,
 * where it no longer counts as a player, and tells whoever comes back its last points and the farewell.
 */

const KEY = 'quorvel.battleFarewell.v1'
/** As long as the players may still be at their table. */
const STAYS_MS = 4 * 60 * 60_000

interface Farewell {
  room: string
  seat?: Seat
  /** Names the battle, by which other windows of this device know it for their own. */
  begun?: string
  /** The sender's side, as others read it. */
  state: object
  /** Who concedes also ends the battle. */
  partings: Parting[]
  until: number
}

function readFarewell(text: string | null | undefined): Farewell | undefined {
  try {
    const stored = asRecord(JSON.parse(text ?? 'null')) ?? {}
    const [room, state] = [asText(stored.room), asRecord(stored.state)]
    if (!room || !state) return undefined
    return everyField<Farewell>({
      room,
      seat: asSeat(stored.seat),
      begun: asText(stored.begun),
      state,
      partings: keepOnly(stored.partings, isParting),
      until: finite(stored.until),
    })
  } catch {
    return undefined
  }
}

export function createFarewell(storage: TextStore, client: Channels) {
  const clientId = randomText(10)
  const queue = createTextQueue(storage)
  let last: Farewell | undefined
  /** The room of this phone's battle. */
  let playing: string | undefined
  let timer: ReturnType<typeof setTimeout> | undefined

  const room = createRoomLink(client, {
    clientId,
    channelOf: gameChannel,
    events: { here: 'here', want: 'want-state' },
    about: () => undefined,
    isPeer: (_, { role, team, begun }) =>
      role !== 'watch' &&
      (team === undefined || team !== last?.seat) &&
      (begun === undefined || begun !== last?.begun),
    handlers: { [WATCHING]: () => tell({ _left: true }) },
    onWant: () => {},
    // This phone may have been away itself while others asked.
    onJoined: () => tell({ _left: true }),
    // With each sign of life of a phone that still plays, as the last farewell may have been lost.
    onHere: () => tell(),
    // This phone is in the room for the next battle, which the last one's end would end, too.
    onReplaced() {
      keep(undefined)
      look()
    },
  })

  function tell(more: object = {}): void {
    if (!last) return
    const { seat, begun, state, partings } = last
    const points = { ...state, ...more, _begun: begun, _team: seat, _from: clientId }
    room.send('state', points)
    for (const how of partings) {
      const { event, payload } = partingMessage(how, partings, points)
      room.send(event, { ...payload, _from: clientId })
    }
  }

  function keep(next: Farewell | undefined): void {
    last = next
    queue.put(KEY, next ? () => JSON.stringify(next) : null)
  }

  function look(): void {
    clearTimeout(timer)
    const left = last ? last.until - Date.now() : 0
    // It is over, the clock has been set to another day, or the room has another battle now.
    if (last && (left <= 0 || left > STAYS_MS || last.room === playing)) keep(undefined)
    if (last) timer = setTimeout(look, left)
    room.follow(last?.room)
  }

  void queue
    .read([KEY])
    .then(([text]) => {
      last ??= readFarewell(text)
      look()
    })
    .catch(() => {})

  return {
    /** This phone leaves its battle. Returns all that it has left it with. */
    say(session: BattleSession, how: Parting): readonly Parting[] {
      const { roomCode, myRoomTeam: seat } = session
      if (roomCode === undefined) return [how]
      const partings = last?.room === roomCode ? [...last.partings, how] : [how]
      const until = Date.now() + STAYS_MS
      const [begun, state] = [beginningOf(session), liveSnapshot(session)]
      keep(everyField<Farewell>({ room: roomCode, seat, begun, state, partings, until }))
      return partings
    },
    /** To be called once the battle's own link has left its room: a client has one channel of a name. */
    stay(now: string | undefined): void {
      playing = now
      look()
    },
    stop(): void {
      clearTimeout(timer)
      room.follow(undefined)
    },
  }
}
