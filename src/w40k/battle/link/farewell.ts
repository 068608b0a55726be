import { exhaustiveRecord } from '@/basics/fields'
import { randomText } from '@/basics/ids'
import { asRecord, asText, finiteNumber, validEntries } from '@/basics/readers'
import type { ChannelClient } from '@/battle/channel'
import { createRoomLink } from '@/battle/roomLink'
import { createTextQueue } from '@/platform/textQueue'
import type { TextStore } from '@/platform/textStore'
import type { BattleSession } from '../records'
import { gameChannel, isWayOfLeaving, partingMessage, WATCHING_EVENT } from './liveSync'
import type { RoomTeam } from './messages'
import type { WayOfLeaving } from './partings'
import { asRoomTeam } from './readers'
import { liveSnapshot } from './snapshot'
import { battleKeyOf } from './teamTracker'

// A phone that is away doesn't hear that the other one has left the battle. So a phone that leaves stays in the room
// for a while without counting as a player, and sends its last points and the farewell to whoever comes back.

const KEY = 'quorvel.battleFarewell.v1'
/** How long a phone repeats that it has left the battle. */
const STAYS_MS = 4 * 60 * 60_000

interface Farewell {
  room: string
  seat?: RoomTeam
  /** Identifies the battle, so that other windows of this device recognise it as their own. */
  begun?: string
  /** This player's last `LiveState`. */
  state: object
  /** How the phone has left. There can be two entries, since conceding also ends the battle. */
  partings: WayOfLeaving[]
  until: number
}

function readFarewell(text: string | null | undefined): Farewell | undefined {
  try {
    const stored = asRecord(JSON.parse(text ?? 'null')) ?? {}
    const [room, state] = [asText(stored.room), asRecord(stored.state)]
    if (!room || !state) return undefined
    return exhaustiveRecord<Farewell>({
      room,
      seat: asRoomTeam(stored.seat),
      begun: asText(stored.begun),
      state,
      partings: validEntries(stored.partings, isWayOfLeaving),
      until: finiteNumber(stored.until),
    })
  } catch {
    return undefined
  }
}

export function createFarewell(storage: TextStore, client: ChannelClient) {
  const clientId = randomText(10)
  const queue = createTextQueue(storage)
  let last: Farewell | undefined
  /** The room of the battle that is running on this phone. */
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
    handlers: { [WATCHING_EVENT]: () => tell({ _left: true }) },
    onWant: () => {},
    // Repeat that this phone has left the battle, with its last points: other phones may have asked for this while it
    // had no connection.
    onJoined: () => tell({ _left: true }),
    // At each heartbeat of a phone that still plays, tell it again that this phone has left: earlier messages may have
    // been lost.
    onHere: () => tell(),
    // This phone plays its next battle in the same room: stop telling the others that it has left.
    onReplaced() {
      keep(undefined)
      stayOrLeave()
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

  function stayOrLeave(): void {
    clearTimeout(timer)
    const left = last ? last.until - Date.now() : 0
    // Stop repeating that this phone has left if the time is up, the clock was changed, or its next battle uses the
    // room.
    if (last && (left <= 0 || left > STAYS_MS || last.room === playing)) keep(undefined)
    if (last) timer = setTimeout(stayOrLeave, left)
    room.follow(last?.room)
  }

  void queue
    .read([KEY])
    .then(([text]) => {
      last ??= readFarewell(text)
      stayOrLeave()
    })
    .catch(() => {})

  return {
    /** Stores how this phone leaves the battle. If the player conceded first, returns `['concede', 'end']`. */
    say(session: BattleSession, how: WayOfLeaving): readonly WayOfLeaving[] {
      const { roomCode, myRoomTeam: seat } = session
      if (roomCode === undefined) return [how]
      const partings = last?.room === roomCode ? [...last.partings, how] : [how]
      const until = Date.now() + STAYS_MS
      const [begun, state] = [battleKeyOf(session), liveSnapshot(session)]
      keep(exhaustiveRecord<Farewell>({ room: roomCode, seat, begun, state, partings, until }))
      return partings
    },
    /**
     * Keeps telling the last battle's room that this phone has left. Call this only after that battle's link has left
     * the room. `now`: the current battle's room.
     */
    stay(now: string | undefined): void {
      playing = now
      stayOrLeave()
    },
    stop(): void {
      clearTimeout(timer)
      room.follow(undefined)
    },
  }
}
