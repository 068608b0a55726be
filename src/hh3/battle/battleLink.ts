import { createStore } from 'zustand/vanilla'
import { randomText } from '@/basics/ids'
import { asText, type Fields, isNumber } from '@/basics/readers'
import type { Channels } from '@/battle/channel'
import { genRoomCode, tidyRoomCode } from '@/battle/roomCode'
import { createRoomLink } from '@/battle/roomLink'
import { readHH3Session } from './readSession'
import type { HH3BattleSession, HH3Side } from './records'

/**
 * Two phones play one battle, and others watch. Whoever changes it sends it whole; of two versions the higher revision
 * counts, and of equal ones that of Side One's phone. Who hears of an older one answers with its own.
 */

export interface HH3BattleLink {
  code: string
  seat: HH3Side | 'watch'
  /** Other phones that play. */
  peers: number
  up: boolean
}

/** Signs that nobody mistakes when they are read out. */
const ALPHABET = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789'
export const SHORTEST_CODE = 4

const SEND_MS = 150
const ANSWER_MS = 1500

interface Version {
  rev: number
  /** Whose phone made it. */
  by: number
}

const UNKNOWN: Version = { rev: 0, by: 2 }

const isNewer = (a: Version, b: Version): boolean => a.rev > b.rev || (a.rev === b.rev && a.by < b.by)

const ROLES = ['side0', 'side1']

function versionIn({ rev, by, side }: Fields): Version {
  const maker = by ?? side
  return { rev: isNumber(rev) ? (rev as number) : 0, by: maker === 0 || maker === 1 ? maker : UNKNOWN.by }
}

export interface LinkedBattle {
  current(): HH3BattleSession | null
  /** A battle that came from the room takes the place of this phone's. */
  adopt(session: HH3BattleSession): void
  /** Another player has ended the battle. */
  onEnded(seat: HH3BattleLink['seat']): void
}

export function createHH3BattleLink(client: Channels, battle: LinkedBattle) {
  const clientId = `hh3-${randomText(8)}`
  const data = createStore<{ link: HH3BattleLink | null }>(() => ({ link: null }))
  let version = UNKNOWN
  let answered = false
  let sending: ReturnType<typeof setTimeout> | undefined
  let waiting: ReturnType<typeof setTimeout> | undefined

  const link = () => data.getState().link
  const patch = (fields: Partial<HH3BattleLink>) => {
    const now = link()
    if (now) data.setState({ link: { ...now, ...fields } })
  }
  const side = (): HH3Side | undefined => {
    const seat = link()?.seat
    return seat === 'watch' ? undefined : seat
  }

  function send(): void {
    const session = battle.current()
    const own = side()
    if (!session || own === undefined || !room.isJoined()) return
    // What changes from now on is another version.
    clearTimeout(sending)
    sending = undefined
    room.send('hh3state', { ...version, from: clientId, side: own, session }, true)
  }

  /** This phone's battle goes to the room, unless a newer one is heard of. */
  function offer(): void {
    if (side() === undefined || !battle.current()) return
    if (version.rev === 0) version = { rev: 1, by: side()! }
    send()
  }

  /** Gives the sender of an older version the newer one. */
  function correct(theirs: Version): void {
    if (battle.current() && isNewer(version, theirs)) send()
  }

  function onState(payload: Fields): void {
    if (!asText(payload.from) || payload.from === clientId) return
    const theirs = versionIn(payload)
    if (battle.current() && !isNewer(theirs, version)) {
      answered = true
      room.hear(payload.from)
      correct(theirs)
      return
    }
    const session = readHH3Session(payload.session)
    if (!session) return
    answered = true
    room.hear(payload.from)
    clearTimeout(sending)
    sending = undefined
    version = theirs
    battle.adopt(session)
  }

  const room = createRoomLink(client, {
    clientId,
    channelOf: (code) => `quorvel-hh3-${code}`,
    events: { here: 'hh3here', want: 'hh3want' },
    about: () => {
      const own = side()
      return own === undefined ? undefined : { role: ROLES[own], ...version }
    },
    isPeer: (_, { role }) => ROLES.includes(role as string),
    handlers: {
      hh3state: onState,
      hh3end({ from }) {
        const seat = link()?.seat
        if (from === clientId || seat === undefined) return
        leave()
        battle.onEnded(seat)
      },
    },
    onWant: offer,
    onHere: (about) => correct(versionIn(about)),
    onPeers: (peers) => patch({ peers }),
    onJoined() {
      answered = false
      clearTimeout(waiting)
      waiting = setTimeout(() => {
        if (!answered) offer()
      }, ANSWER_MS)
    },
  })
  room.data.subscribe(({ channelUp }, before) => {
    if (channelUp !== before.channelUp) patch({ up: channelUp })
  })

  function enter(code: string, seat: HH3BattleLink['seat']): void {
    leave()
    version = UNKNOWN
    data.setState({ link: { code, seat, peers: 0, up: false } })
    room.follow(code)
  }

  function leave(): void {
    clearTimeout(sending)
    clearTimeout(waiting)
    sending = undefined
    if (!link()) return
    data.setState({ link: null })
    room.follow(undefined)
  }

  return {
    data,
    /** Makes a room and gives its code. */
    create(): string {
      const code = genRoomCode(ALPHABET)
      enter(code, 0)
      return code
    },
    join: (typed: string, seat: HH3BattleLink['seat']) => enter(tidyRoomCode(typed), seat),
    leave,
    /** Tells the room, too, that the battle is over. */
    end(): void {
      if (side() !== undefined) room.send('hh3end', { from: clientId })
      leave()
    },
    /** The player has changed the battle on this phone. */
    changed(): void {
      const own = side()
      if (own === undefined) return
      // What changes until it is sent is one version.
      if (sending === undefined) version = { rev: version.rev + 1, by: own }
      clearTimeout(sending)
      sending = setTimeout(() => {
        sending = undefined
        send()
      }, SEND_MS)
    },
  }
}
