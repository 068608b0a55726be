import { isSameJson } from '@/basics/fields'
import { isRecent } from '@/basics/isRecent'
import { asText } from '@/basics/readers'
import type { RoomTeam } from '../link/messages'
import { type Handshake, REPLY_INTERVAL_MS, type RoomServices } from './handshake'
import type { RoomSeat } from './messages'
import { readSeat } from './readers'

/**
 * If a team has one phone too many, how long to wait before removing one that stays silent. A phone that was restarted
 * joins as a new one, which leaves its old seat behind.
 */
const SEAT_CHECK_MS = 4000

/** How many other phones each team should have. */
export function teamRoomCaps(seats: readonly RoomSeat[], myTeam: RoomTeam, solo: boolean) {
  const isAlone = seats.some((seat) => seat.team !== myTeam && seat.solo)
  return { mine: solo ? 0 : 1, theirs: isAlone ? 1 : 2 }
}

export function teamRoomDone(seats: readonly RoomSeat[], myTeam: RoomTeam, solo: boolean): boolean {
  const caps = teamRoomCaps(seats, myTeam, solo)
  const mine = seats.filter(({ team }) => team === myTeam).length
  const hasAll = seats.every(({ army, ackedMine }) => army && ackedMine)
  return mine === caps.mine && seats.length - mine === caps.theirs && hasAll
}

/** Three or four phones, each with its seat in one of two teams, swap their armies. */
export function createDoublesHandshake(room: RoomServices, publish: (seats: RoomSeat[]) => void): Handshake {
  const seats = new Map<string, RoomSeat>()
  const replied = new Map<string, number>()
  const all = () => [...seats.values()]

  function put(seat: RoomSeat): void {
    if (isSameJson(seats.get(seat.id), seat)) return
    seats.set(seat.id, seat)
    tell()
  }
  const tell = () => publish(all().sort((one, other) => (one.id < other.id ? -1 : 1)))

  function sendArmy(): void {
    const { army, name, solo, partner } = room.own()
    if (!army) return
    const alone = solo ? { solo, partner } : {}
    room.send('army4', { from: room.clientId, team: room.myTeam(), name, army, ...alone })
  }

  function reply(to: string): void {
    if (isRecent(replied.get(to) ?? 0, REPLY_INTERVAL_MS)) return
    replied.set(to, Date.now())
    sendArmy()
  }

  function excessIn(team: RoomTeam): number {
    const { mine, theirs } = teamRoomCaps(all(), room.myTeam(), room.own().solo)
    const limit = team === room.myTeam() ? mine : theirs
    return all().filter((seat) => seat.team === team).length - limit
  }

  /** Removes the silent seat that a restarted phone has left behind. */
  function checkSeats({ id, team, army }: Omit<RoomSeat, 'ackedMine'>, since: number): void {
    const isOld = (seat: RoomSeat) =>
      seat.id !== id && seat.team === team && army?.listId !== undefined && seat.army?.listId === army.listId
    if (excessIn(team) <= 0 && !all().some(isOld)) return
    room.later(SEAT_CHECK_MS, () => {
      const silent = all()
        .filter((seat) => seat.team === team && room.lastHeard(seat.id) < since)
        .sort((one, other) => room.lastHeard(one.id) - room.lastHeard(other.id))
      for (const seat of silent.filter(isOld)) room.forget(seat.id)
      for (const seat of silent) if (excessIn(team) > 0) room.forget(seat.id)
      room.look()
    })
  }

  return {
    handlers: {
      army4(payload) {
        const seat = readSeat(payload)
        if (!seat || seat.id === room.clientId) return
        const before = seats.get(seat.id)
        room.hear(seat.id)
        room.send('ack4', { for: seat.id, from: room.clientId })
        put({ ...seat, ackedMine: before?.ackedMine ?? false })
        // Whether the phone's seat is new or has changed. Until the phone sends its army, the seat's team is only a
        // guess.
        const hasMoved = !before?.army || before.team !== seat.team || before.solo !== seat.solo
        if (hasMoved) checkSeats(seat, room.lastHeard(seat.id))
        if (!before) room.welcome()
        reply(seat.id)
        room.look()
      },
      ack4(payload) {
        const from = asText(payload.from)
        if (!from || from === room.clientId) return
        room.hear(from)
        if (payload.for !== room.clientId) return
        put({ ...(seats.get(from) ?? { id: from, team: 'away' }), ackedMine: true })
        room.look()
      },
    },
    isAwaited() {
      const { mine, theirs } = teamRoomCaps(all(), room.myTeam(), room.own().solo)
      return seats.size < mine + theirs || all().some(({ army, ackedMine }) => !army || !ackedMine)
    },
    sendArmy,
    isDone: () => teamRoomDone(all(), room.myTeam(), room.own().solo),
    armyChanged() {
      for (const seat of all()) seats.set(seat.id, { ...seat, ackedMine: false })
      tell()
      // Check this player's own team: they may have just switched to playing alone, after the teammate's phone vanished
      // silently.
      checkSeats({ id: room.clientId, team: room.myTeam() }, performance.now())
    },
    greeted(from) {
      if (!seats.has(from)) reply(from)
    },
    forget(from) {
      replied.delete(from)
      if (seats.delete(from)) tell()
    },
  }
}
