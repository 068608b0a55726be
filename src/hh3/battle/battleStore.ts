import { createStore } from 'zustand/vanilla'
import { asRecord } from '@/basics/readers'
import type { Channels } from '@/battle/channel'
import { tidyRoomCode } from '@/battle/roomCode'
import { type BattleForm, createRunningBattle } from '@/battle/runningBattle'
import { loadUndo, sessionHead } from '@/battle/undoHistory'
import type { PhraseValue } from '@/i18n/phrase'
import { createTextQueue } from '@/platform/textQueue'
import type { TextStore } from '@/platform/textStore'
import { sideKey } from '@/sync/savedItems'
import { ANON } from '@/sync/signedOut'
import type { HH3Data, HH3Mission, HH3Reaction } from '../data/records'
import type { HH3Roster } from '../lists/records'
import { createHH3BattleLink, type HH3BattleLink } from './battleLink'
import { refusalFor } from './reactions'
import { readHH3Session } from './readSession'
import type { BothSides, HH3BattleSession, HH3Side } from './records'
import { declare, newSession } from './session'
import { reactiveSide } from './turns'

const KEY = 'quorvel.hh3battle.v1'
const SEAT_KEY = 'quorvel.hh3battleSeat.v1'

function readBattle(text: string, undoText: string | null) {
  try {
    const stored: unknown = JSON.parse(text)
    const session = readHH3Session(stored, true)
    if (!session) return
    const steps = loadUndo(undoText, stored as object, sessionHead(text))
    return { session, steps: steps.flatMap((step) => readHH3Session(step, true) ?? []) }
  } catch {
    return
  }
}

/** The texts made last: one change asks for the same ones several times. */
const texts: { session: HH3BattleSession; text: string }[] = []

/** As the reader gives it back, so that the same battle is always the same text. */
function textOf(session: HH3BattleSession): string {
  const made = texts.find((entry) => entry.session === session)
  if (made) return made.text
  const text = JSON.stringify(readHH3Session(session, true))
  texts.unshift({ session, text })
  texts.length = Math.min(texts.length, 2)
  return text
}

/** A battle belongs to the device, whoever is signed in. */
const FORM: BattleForm<HH3BattleSession> = {
  name: 'quorvel.hh3battle',
  keyOf: () => KEY,
  undoKeyOf: (key) => (key === KEY ? 'quorvel.hh3battleUndo.v1' : `${key}.undo`),
  read: readBattle,
  write: textOf,
  startedAt: ({ id }) => id,
  keepsStep: () => true,
}

/** Which side of a battle this phone plays, or whether it only watches. */
interface Seat {
  battle: string
  as: HH3BattleLink['seat']
}

function readSeat(text: string | null | undefined): Seat | undefined {
  try {
    const { battle, as } = asRecord(JSON.parse(text ?? 'null')) ?? {}
    return typeof battle === 'string' && (as === 0 || as === 1 || as === 'watch') ? { battle, as } : undefined
  } catch {
    return
  }
}

export interface HH3BattleState {
  session: HH3BattleSession | null
  /** Whether the stored battle has been read, or could not be. */
  hydrated: boolean
  canUndo: boolean
  link: HH3BattleLink | null
  /** The side of this phone's player; of a phone between two players, Side One. */
  ownSide: HH3Side
  /** The other player has ended the battle, and this phone still has it. */
  endedByOther: boolean
}

export type HH3BattleStore = ReturnType<typeof createHH3BattleStore>

/** Owns the battle that is being played, with its way back and its link to other phones. */
export function createHH3BattleStore(storage: TextStore, client: Channels) {
  const queue = createTextQueue(storage)
  const running = createRunningBattle(FORM, storage, queue, (session) => {
    void sideKey(storage, KEY)
      .then((key) => queue.put(key, textOf(session)))
      .catch((error) => console.warn('A battle that gave way could not be kept', error))
  })
  let seat: Seat | undefined
  let seatRead = false
  /** The battle as the room knows it, or as it was read. */
  let known: HH3BattleSession | null = null
  let endedByOther = false

  const link = createHH3BattleLink(client, {
    current: () => running.data.getState().session,
    adopt(received) {
      const { session } = running.data.getState()
      // A battle keeps its forces; as the same records, all that is derived from them stays known.
      const forces = session?.id === received.id ? session.linkedRosters : undefined
      known = forces ? { ...received, linkedRosters: forces } : received
      running.start(known)
    },
    onEnded(left) {
      if (left === 'watch') running.close()
      else if (running.data.getState().session) endedByOther = true
      show()
    },
  })

  const view = (): HH3BattleState => {
    const { session, canUndo, loaded } = running.data.getState()
    const { link: linked } = link.data.getState()
    const held = linked ? linked.seat : seat?.battle === session?.id ? seat?.as : undefined
    return {
      session,
      hydrated: loaded && seatRead,
      canUndo: canUndo && !linked,
      link: linked,
      ownSide: held === 1 ? 1 : 0,
      endedByOther: endedByOther && session !== null,
    }
  }
  const data = createStore(view)
  const show = () => data.setState(view())

  /** Remembers the seat for as long as its battle lasts. */
  function keepSeat(): void {
    const { session, loaded } = running.data.getState()
    const held = link.data.getState().link?.seat
    if (!loaded || !seatRead) return
    if (!session) {
      if (seat) queue.put(SEAT_KEY, null)
      seat = undefined
    } else if (held !== undefined && (seat?.battle !== session.id || seat.as !== held)) {
      seat = { battle: session.id, as: held }
      queue.put(SEAT_KEY, JSON.stringify(seat))
    } else if (held === undefined && seat?.battle === session.id && seat.as === 'watch') {
      // The copy of a watcher who left without saying so.
      running.close()
    }
  }

  /** The room hears of what was changed here, but not of what came from it or was only read again. */
  function tellRoom(): void {
    const { session } = running.data.getState()
    if (!session || session === known) return
    const isSame = known !== null && link.data.getState().link !== null && textOf(session) === textOf(known)
    known = session
    if (!isSame) link.changed()
  }

  const ends = [
    running.data.subscribe(() => {
      tellRoom()
      keepSeat()
      show()
    }),
    link.data.subscribe(() => {
      keepSeat()
      show()
    }),
  ]
  void queue
    .read([SEAT_KEY])
    .then(([text]) => {
      seat = readSeat(text)
    })
    .catch(() => {})
    .then(() => {
      seatRead = true
      keepSeat()
      show()
    })
  running.follow(ANON)

  const isWatching = () => link.data.getState().link?.seat === 'watch'

  /** Nobody changes what they only watch. */
  function change(next: (session: HH3BattleSession) => HH3BattleSession): void {
    if (!isWatching()) running.update(next)
  }

  return {
    data,
    change,
    /** Takes the place of a battle that is still there. */
    start(data: HH3Data, forces: BothSides<HH3Roster>, firstSide: HH3Side, mission: HH3Mission): void {
      if (isWatching()) return
      const code = link.data.getState().link?.code
      endedByOther = false
      running.start({ ...newSession(data, forces, firstSide, mission), ...(code && { linkCode: code }) })
    },
    /** Says why where the points don't allow the reaction. */
    declare(reaction: HH3Reaction, key: string, label: PhraseValue): string | undefined {
      let refusal: string | undefined
      change((session) => {
        refusal = refusalFor(session.ledgers[reactiveSide(session.turn)], reaction, key)
        return refusal === undefined ? declare(reaction, key, label)(session) : session
      })
      return refusal
    },
    undo(): void {
      if (!link.data.getState().link) running.undo()
    },
    /** The battle is recorded or given up: it ends for the whole room. */
    end(): void {
      link.end()
      endedByOther = false
      running.close()
    },
    createLink(): string {
      const linkCode = link.create()
      endedByOther = false
      running.update((session) => ({ ...session, linkCode }), false)
      show()
      return linkCode
    },
    /** A battle of another room gives way, as does any for a phone that only watches. */
    joinLink(typed: string, as: HH3BattleLink['seat']): void {
      const { session } = running.data.getState()
      endedByOther = false
      if (session && !isOfRoom(session, typed, as)) running.close()
      link.join(typed, as)
    },
    /** Leaves the room. Who plays keeps the battle and goes on alone. */
    unlink(): void {
      const watched = isWatching()
      link.leave()
      if (watched) running.close()
    },
    /** Resolves when all changes so far are on the device, or were refused. */
    saved: queue.flush,
    stop(): void {
      for (const end of ends) end()
      link.leave()
      running.stop()
    },
  }
}

/** Whether a phone that joins a room can bring its battle along. */
export const isOfRoom = (session: HH3BattleSession, typed: string, as: HH3BattleLink['seat']): boolean =>
  as !== 'watch' && session.linkCode === tidyRoomCode(typed)
