/*
 * Plays long random courses of actions on several simulated phones that share a room, and checks
 * what the phones show or have recorded afterwards. A course starts with a room in which two
 * phones have met, then mixes moves of players with network trouble, restarts and passing time.
 * Each move returns a sentence about what it did, or nothing if no phone could do it. Before the
 * checks, the network is made reliable and enough time passes for the phones to agree. The room
 * keeps its own list of notes, against which the recorded battles are compared.
 */
import { expect, vi } from 'vitest'
import { createChannels, RELIABLE_DELIVERY } from '@/battle/testing/channels'
import {
  type CourseMove,
  type Courses,
  playRandomCourses,
  type RandomSource,
} from '@/platform/testing/courses'
import { testForce } from '../testing/forces'
import { TEST_PACK } from '../testing/pack'
import { createPhone, type Phone } from '../testing/phone'
import { readHH3Session } from './readSession'
import { type HH3BattleSession, hh3LogText } from './records'
import { logged, suddenDeath } from './session'

// The app counts as active throughout, and nobody is told of a change, so a course depends on its
// own moves alone.
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {}, appActivity: () => 'active' }))
vi.spyOn(console, 'log').mockImplementation(() => {})

/** A room in which one battle follows the other. */
interface Room {
  channels: ReturnType<typeof createChannels>
  /**
   * Replaced whenever a player opens another room, so that later joins go to the newest one.
   */
  code: string
  phones: readonly Phone[]
  /** Lines that players have noted, each with the id of its battle. */
  notes: { battle: string; line: string }[]
}

/**
 * Advances the fake clock and lets promises settle between timers. Without it, no message or
 * delayed save in a course would get its turn.
 */
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)

const forces = [testForce({ id: 'a', name: 'Wolves' }), testForce({ id: 'b', name: 'Machines' })] as const
const beginBattle = ({ store }: Phone) =>
  store.start(TEST_PACK, [...forces], 0, TEST_PACK.battle!.missions![0]!)

const roomFor =
  (...names: string[]) =>
  async (chance: RandomSource): Promise<Room> => {
    const channels = createChannels()
    const phones = names.map((name) => createPhone(channels, name))
    await wait(20)
    const code = phones[0]!.store.createLink()
    beginBattle(phones[0]!)
    phones[1]!.store.joinLink(code, 1)
    await wait(2000)
    // Unsteady delivery begins after the first two phones have had two seconds to meet, so each
    // course starts from a joined room. Further phones come in through later moves.
    channels.weather = () => chance.oneOf([[1], [1], [1], [1, 40], [300]])
    return { channels, code, phones, notes: [] }
  }

/** Whether a phone's player can change the battle that it shows. */
const plays = ({ session, state }: Phone): boolean => session !== null && state.link?.seat !== 'watch'

/** The notes made in a battle, and those in its log. */
const notesOf = ({ id, log }: HH3BattleSession, { notes }: Room) => ({
  noted: notes.filter(({ battle }) => battle === id).map(({ line }) => line),
  told: log.map(hh3LogText).filter((line) => line.startsWith('Note')),
})

/**
 * Whether every recorded battle is closed on all phones and includes all notes that players made in it. Only then does
 * a player in these tests open or join a room.
 */
const isThrough = (room: Room): boolean =>
  room.phones
    .flatMap(({ records }) => Object.values(records))
    .every((record) => {
      // Comparing counts is enough to know whether notes are still on their way; the second course
      // compares their wording at its end. Without any records the answer is true.
      const { noted, told } = notesOf(record, room)
      return noted.length === told.length && room.phones.every(({ session }) => session?.id !== record.id)
    })

/** Lets the player of one of the phones do something, if any of them can do it now. */
const phone =
  (act: (at: Phone, room: Room) => string | undefined | Promise<string | undefined>): CourseMove<Room> =>
  async (room, chance) => {
    const first = chance.below(room.phones.length)
    // Starts at a random phone and goes round once: with four phones and a start at 2, the order
    // is 2, 3, 0, 1. The first that can act ends the search.
    for (const at of [...room.phones.slice(first), ...room.phones.slice(0, first)]) {
      const did = await act(at, room)
      await wait(1)
      if (did) return `${at.name} ${did}`
    }
  }

const notes = phone((at, room) => {
  if (!plays(at)) return
  // The length before the push makes the number unique within the room, so a note that is lost or
  // doubled can be recognised later.
  const line = `Note ${room.notes.length}.`
  room.notes.push({ battle: at.session.id, line })
  at.store.change(logged({ key: line }))
  return `notes ${line}`
})

const endsBattle = phone((at) => {
  if (!plays(at)) return
  at.store.change(suddenDeath(0))
  return 'ends the battle'
})

const recordsBattle = phone(async (at) => {
  // A battle can be recorded once its turns are over, which in these courses comes mostly from the
  // move that ends it.
  if (!plays(at) || !at.session.turn.over) return
  await record(at)
  return 'records the battle'
})

async function record({ recorded, session, store }: Phone): Promise<void> {
  // The id is marked as recorded before the store ends the battle, and the wait gives the other
  // phones time to hear of it.
  recorded.add(session.id)
  store.end(session.id)
  await wait(3000)
}

const beginsNext = phone((at) => {
  if (at.session || at.state.link?.seat !== 0) return
  beginBattle(at)
  return 'begins the next battle'
})

const opensRoom = phone((at, room) => {
  // One phone that still shows a battle or holds a link blocks this for everybody, as the new code
  // replaces the old one.
  if (room.phones.some(({ session, state }) => session || state.link) || !isThrough(room)) return
  room.code = at.store.createLink()
  return 'opens another room'
})

const comes = (watches = false) =>
  phone((at, room) => {
    if (at.session || at.state.link || !isThrough(room)) return
    // A player's seat is asked of the phone's own store, so somebody who returns isn't simply
    // given a fixed side.
    const seat = watches ? 'watch' : at.store.sideIn(room.code)
    at.store.joinLink(room.code, seat)
    return `joins the room in this seat: ${seat}`
  })

const stopsWatching = phone(({ state, store }) => {
  if (state.link?.seat !== 'watch') return
  store.unlink()
  return 'stops watching'
})

const network = (isThere: boolean) =>
  phone((at) => {
    at.online(isThere)
    return isThere ? 'goes online' : 'goes offline'
  })

const closesApp = phone(async (at) => {
  await at.restart()
  return 'closes the app and opens it again'
})

const timePasses: CourseMove<Room> = async (_, chance) => {
  const ms = chance.oneOf([5, 100, 400, 3000, 10_000])
  await wait(ms)
  return `${ms} ms pass`
}

/**
 * The order matters: all phones go online while delivery is still unsteady, and after 30 seconds
 * it turns reliable, with 90 more to settle.
 */
async function comeToRest({ channels, phones }: Room): Promise<void> {
  for (const at of phones) at.online(true)
  await wait(30_000)
  channels.weather = RELIABLE_DELIVERY
  await wait(90_000)
}

const shown = (session: HH3BattleSession) => JSON.stringify(readHH3Session(session, true))

const courses: Omit<Courses<Room>, 'begin' | 'end'> = {
  times: 25,
  length: 80,
  moves: [
    [12, timePasses],
    [8, notes],
    [4, endsBattle],
    [6, recordsBattle],
    [6, beginsNext],
    [6, opensRoom],
    [6, comes()],
    [1, comes(true)],
    [1, stopsWatching],
    [1, network(false)],
    [3, network(true)],
    [1, closesApp],
  ],
  clear({ phones }) {
    for (const at of phones) at.stop()
  },
}

playRandomCourses('each side of a room has one phone, and all phones show the same battle', {
  ...courses,
  begin: roomFor('One', 'Two', 'A friend', 'Another friend'),
  async end(room) {
    await comeToRest(room)
    const there = room.phones.filter(({ state }) => state.link)
    const players = there.filter(({ state }) => state.link?.seat !== 'watch')
    // Two players in the same seat would make the set smaller than the list. Watchers are left
    // out, as several may share their seat.
    expect(new Set(players.map(({ state }) => state.link?.seat)).size).toBe(players.length)
    if (!players.some(({ session }) => session)) return
    // A linked phone without a battle adds null to the set, so it fails the check as well when a
    // player shows one.
    expect(new Set(there.map(({ session }) => session && shown(session))).size).toBe(1)
  },
})

playRandomCourses('each battle of a room is recorded by both players with all notes that were made in it', {
  ...courses,
  begin: roomFor('One', 'Two'),
  async end(room) {
    await comeToRest(room)
    for (const at of room.phones) if (at.session && plays(at)) await record(at)
    await wait(90_000)
    for (const { records } of room.phones)
      for (const record of Object.values(records)) {
        const { noted, told } = notesOf(record, room)
        // Both lists are sorted because notes from two phones may be logged in another order than
        // they were made. Equal lists also rule out doubled notes.
        expect(told.sort()).toEqual(noted.sort())
      }
  },
})
