import type { RealtimeChannel } from '@supabase/supabase-js'
import { createStore } from 'zustand/vanilla'
import { exhaustiveRecord, isSameJson, withFields } from '@/basics/fields'
import { randomText } from '@/basics/ids'
import { asRecord, asText, type UnknownRecord } from '@/basics/readers'
import { type ChannelClient, freshChannel, leaveChannel, listen, retryDelay } from '@/battle/channel'
import { genRoomCode, tidyRoomCode } from '@/battle/roomCode'
import type { Side } from '@/battle/sides'
import { onOtherWindow, tellOtherWindows } from '@/platform/windows'
import { onForeground } from '@/sync/times'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { RoomTeam } from '../link/messages'
import { asRoomTeam } from '../link/readers'
import type { GameType } from '../records'
import { statedSide } from '../rules/sides'
import type { GamingTableChoices } from '../setup/setup'
import { createDoublesHandshake } from './doublesHandshake'
import { type GameSize, sameGameSize } from './gameSizes'
import type { Handshake, OwnSide, RoomServices } from './handshake'
import type { BeginProposal, IncomingProposal, RoomSeat } from './messages'
import { readPrepPayload, readProposal, readSizePayload, readTableChoicesPayload } from './readers'
import { createTwoPhoneHandshake } from './twoPhoneHandshake'

// Links the phones at one table during the battle setup. Nothing is stored: a phone that joins is told everything
// again.

/** If no phone was heard for this long, the next message makes this phone send its army at once. */
const SILENCE_MS = 5000
/** Interval for resending an unconfirmed army. While no other phone is heard: `early` for a minute, then `late`. */
const RESEND_MS = { heard: 1000, early: 3000, late: 10_000 }
const EARLY_MS = 60_000
/** A phone set to the other format (1v1 or doubles) counts as gone after this long without a message. */
const GONE_MS = 3 * RESEND_MS.late

export interface RoomEvents {
  /** In a 1v1 battle, the opponent's army has arrived. */
  onArmy(army: SharedArmy): void
  /** Another phone has joined or rejoined. */
  onHello(): void
  onBeginRequest(proposal: IncomingProposal): void
  /** The other player has answered the proposal with this `id`. `disposition`: their Force Disposition. */
  onBeginAnswer(approved: boolean, disposition?: string, id?: string): void
  /** A teammate has begun to track the battle. */
  onTeamBegan(code: string): void
}

export interface RoomState {
  phase: 'idle' | 'waiting' | 'connected'
  code: string
  /** The last try to reach the room has failed. */
  failing: boolean
  /** This player's team: "host" if the player who created the room belongs to it, otherwise "away". */
  myTeam: RoomTeam
  /** The other phones of a doubles battle, in the same order everywhere. */
  seats: readonly RoomSeat[]
  seatSizes: ReadonlyMap<string, GameSize>
  /** Who goes first according to the other side's phone, for which `me` is its own player. */
  theirFirstTurn?: Side
  theirTable?: GamingTableChoices
  /** Ids of the pre-battle moves that are ticked on other phones. */
  peerDone: ReadonlySet<string>
  /** When another phone last had this phone's proposal on its screen; 0 for never. */
  prepSeenAt: number
  /** Another phone is set to 1v1 while this one is set to doubles, or the reverse. */
  formatsClash: boolean
}

const NOTHING_HEARD = {
  seats: [],
  seatSizes: new Map(),
  theirFirstTurn: undefined,
  theirTable: undefined,
  peerDone: new Set<string>(),
  prepSeenAt: 0,
  formatsClash: false,
} satisfies Partial<RoomState>

export type BattleRoom = ReturnType<typeof createBattleRoom>

export function createBattleRoom(client: ChannelClient, events: RoomEvents) {
  const clientId = randomText(10)
  const data = createStore<RoomState>(() => ({
    phase: 'idle',
    code: '',
    failing: false,
    myTeam: 'host',
    ...NOTHING_HEARD,
  }))
  let own: OwnSide = { doubles: false, solo: false }
  /** Whether the current connection is for doubles. This stays the same once armies have been exchanged. */
  let isDoubles = false

  let channel: RealtimeChannel | undefined
  let handshake: Handshake | undefined
  let failures = 0
  let retry: ReturnType<typeof setTimeout> | undefined
  let resending: ReturnType<typeof setTimeout> | undefined
  const checks = new Set<ReturnType<typeof setTimeout>>()
  // Times from `performance.now()`, so that setting the phone's clock doesn't affect them.
  let subscribedAt = 0
  let heardAt = Number.NEGATIVE_INFINITY
  const heard = new Map<string, number>()
  const done = new Map<string, readonly string[]>()
  /**
   * Phones set to the other format, and when they were last heard. Those set to 1v1 don't name a sender, and share one
   * entry.
   */
  const clashing = new Map<string, number>()
  let hasAnsweredFirst = false
  let hasBegun = false

  /** This and the next three values are sent to every phone that joins. */
  let firstTurn: Side | undefined
  let gameSize: GameSize | undefined
  let table: GamingTableChoices | undefined
  let prepared: readonly string[] | undefined

  // ---- Sending ----

  function send(event: string, payload: object): void {
    if (channel?.state !== 'joined') return
    // A lost message does no harm: armies are resent until they are acknowledged, and everything else is repeated for
    // every phone that says hello.
    void channel.send({ type: 'broadcast', event, payload }).catch(() => {})
  }

  const me = () => ({ from: clientId, team: data.getState().myTeam })
  const sendSize = () => gameSize && send('size', { ...gameSize, from: clientId })
  const sendFirst = () => firstTurn && send('first', { side: firstTurn, ...me() })
  const sendTable = () => table && send('table', { ...table, ...me() })
  const sendPrep = (more: object = {}) => send('prep', { ...me(), done: prepared ?? [], ...more })

  function welcome(): void {
    sendSize()
    sendFirst()
    sendTable()
    if (prepared) sendPrep()
  }

  function resendDelay(): number {
    const now = performance.now()
    if (now - heardAt < SILENCE_MS) return RESEND_MS.heard
    return now - subscribedAt < EARLY_MS ? RESEND_MS.early : RESEND_MS.late
  }

  function sendArmy(): void {
    clearTimeout(resending)
    resending = undefined
    if (!own.army || !handshake?.isAwaited()) return
    handshake.sendArmy()
    resending = setTimeout(sendArmy, resendDelay())
  }

  // ---- Receiving ----

  function hear(from?: string): void {
    const now = performance.now()
    const wasSilent = now - heardAt > SILENCE_MS
    heardAt = now
    if (from) heard.set(from, now)
    if (wasSilent && resending !== undefined) sendArmy()
  }

  function checkDone(): void {
    // Don't clear `retry` while the channel is closed: it still has to reconnect.
    if (!handshake?.isDone() || channel?.state !== 'joined') return
    clearTimeout(resending)
    clearTimeout(retry)
    resending = undefined
    failures = 0
    clashing.clear()
    data.setState({ phase: 'connected', formatsClash: false })
  }

  function hearClash({ from }: UnknownRecord): void {
    clashing.set(asText(from) ?? '', performance.now())
    data.setState({ formatsClash: true })
  }

  /** Call this when a phone leaves or rejoins: it may no longer be set to the other format (1v1 or doubles). */
  function forgetClash(from: string): void {
    clashing.delete(from)
    clashing.delete('')
    if (!clashing.size && data.getState().formatsClash) data.setState({ formatsClash: false })
  }

  function publishDone(): void {
    data.setState({ peerDone: new Set([...done.values()].flat()) })
  }

  function forget(from: string): void {
    heard.delete(from)
    handshake?.forget(from)
    const seatSizes = new Map(data.getState().seatSizes)
    if (seatSizes.delete(from)) data.setState({ seatSizes })
    if (done.delete(from)) publishDone()
    if (data.getState().phase !== 'connected' || handshake?.isDone()) return
    data.setState({ phase: 'waiting' })
    resending ??= setTimeout(sendArmy, resendDelay())
  }

  const others: Record<string, (payload: UnknownRecord) => void> = {
    hello(payload) {
      const from = asText(payload.from)
      if (!from || from === clientId) return
      forgetClash(from)
      hear(from)
      welcome()
      events.onHello()
      handshake?.greeted(from)
      resending ??= setTimeout(sendArmy, resendDelay())
    },
    bye(payload) {
      const from = asText(payload.from)
      if (!from || from === clientId) return
      forgetClash(from)
      forget(from)
    },
    // The handshake replaces one of these two handlers: `army` if this phone is set to 1v1, `army4` if it is set to
    // doubles.
    army: hearClash,
    army4: hearClash,
    size(payload) {
      const told = readSizePayload(payload)
      if (!told || told.from === clientId) return
      hear(told.from)
      const { seatSizes } = data.getState()
      if (sameGameSize(seatSizes.get(told.from), told.value)) return
      // In 1v1 there is only one other phone: the last one heard.
      data.setState({ seatSizes: new Map([...(isDoubles ? seatSizes : []), [told.from, told.value]]) })
    },
    first(payload) {
      const from = asText(payload.from)
      if (!from || from === clientId) return
      hear(from)
      if (isDoubles && payload.team === data.getState().myTeam) return
      const side = statedSide(payload.side)
      if (side) data.setState({ theirFirstTurn: side })
      if (hasAnsweredFirst) return
      hasAnsweredFirst = true
      sendFirst()
    },
    table(payload) {
      const told = readTableChoicesPayload(payload)
      if (!told || told.from === clientId) return
      hear(told.from)
      if (isDoubles && payload.team === data.getState().myTeam) return
      data.setState({ theirTable: told.value })
    },
    prep(payload) {
      const told = readPrepPayload(payload)
      if (!told || told.from === clientId) return
      hear(told.from)
      if (!isSameJson(done.get(told.from), told.value.done)) {
        if (!isDoubles) done.clear()
        done.set(told.from, told.value.done)
        publishDone()
      }
      if (told.value.seen === clientId) data.setState({ prepSeenAt: Date.now() })
    },
    began(payload) {
      const from = asText(payload.from)
      const { code, myTeam } = data.getState()
      if (isDoubles && from && from !== clientId && asRoomTeam(payload.team) === myTeam)
        events.onTeamBegan(code)
    },
    beginReq(payload) {
      const proposal = readProposal(payload)
      if (!proposal || proposal.from === clientId) return
      if (!isDoubles || payload.team !== data.getState().myTeam) events.onBeginRequest(proposal)
    },
    beginAns(payload) {
      if (payload.for === clientId)
        events.onBeginAnswer(payload.approved === true, asText(payload.disposition), asText(payload.id))
    },
  }

  // ---- The channel ----

  const services: RoomServices = {
    clientId,
    own: () => own,
    myTeam: () => data.getState().myTeam,
    send,
    hear,
    lastHeard: (from) => heard.get(from) ?? 0,
    isAmongOthers: () =>
      data.getState().phase === 'waiting' &&
      [...clashing.values()].some((heardThen) => performance.now() - heardThen < GONE_MS),
    welcome,
    later(ms, run) {
      const timer = setTimeout(() => {
        checks.delete(timer)
        run()
      }, ms)
      checks.add(timer)
    },
    forget,
    look: checkDone,
  }

  function leave(saysBye = true): void {
    clearTimeout(resending)
    clearTimeout(retry)
    for (const timer of checks) clearTimeout(timer)
    checks.clear()
    resending = undefined
    const old = channel
    if (old && saysBye) send('bye', { from: clientId })
    channel = undefined
    handshake = undefined
    if (old) leaveChannel(client, old)
    heard.clear()
    done.clear()
    clashing.clear()
    heardAt = Number.NEGATIVE_INFINITY
    hasAnsweredFirst = false
    hasBegun = false
    data.setState(NOTHING_HEARD)
  }

  function connect(code: string): void {
    leave(code !== data.getState().code)
    data.setState({ code, phase: 'waiting' })
    const opened = freshChannel(client, `quorvel-room-${code}`, { config: { broadcast: { self: false } } })
    channel = opened
    isDoubles = own.doubles
    handshake = isDoubles
      ? createDoublesHandshake(services, (seats) => data.setState({ seats }))
      : createTwoPhoneHandshake(services, events.onArmy)
    listen(opened, { ...others, ...handshake.handlers }, () => opened === channel, 'room')
    opened.subscribe((status) => {
      if (opened !== channel) return
      if (status === 'SUBSCRIBED') arrive()
      else retryLater(code)
    })
  }

  function arrive(): void {
    failures = 0
    data.setState({ failing: false })
    subscribedAt = performance.now()
    send('hello', withFields({ ...me(), name: own.name, solo: (isDoubles && own.solo) || undefined }))
    sendSize()
    sendFirst()
    sendTable()
    if (resending === undefined) sendArmy()
  }

  function retryLater(code: string): void {
    clearTimeout(retry)
    retry = setTimeout(() => connect(code), retryDelay(failures))
    failures += 1
    data.setState({ failing: true })
  }

  function enter(code: string, myTeam: RoomTeam): void {
    failures = 0
    tellOtherWindows({ battleRoom: code }, true)
    data.setState({ myTeam, failing: false })
    connect(code)
  }

  return {
    data,
    clientId,
    /** Updates this phone's army and player, and tells the other phones if their copy is out of date. */
    bring(next: OwnSide): void {
      const before = own
      own = next
      if (!channel || !handshake) return
      if (next.doubles !== isDoubles && data.getState().phase === 'waiting') {
        connect(data.getState().code)
        return
      }
      // Fields that the other phones have a copy of. Unless one has changed, their copy is still up to date.
      const told = ['army', 'solo', 'partner'] as const
      if (told.every((field) => isSameJson(next[field], before[field]))) return
      handshake.armyChanged()
      sendArmy()
    },
    create(): string {
      const code = genRoomCode()
      enter(code, 'host')
      return code
    },
    join: (code: string, team: RoomTeam = 'away'): void => enter(tidyRoomCode(code), team),
    reset(): void {
      failures = 0
      leave()
      data.setState({ phase: 'idle', code: '', failing: false })
    },
    /**
     * Leaves the room when another of the player's windows joins one. Two windows would take each other for opponents.
     */
    shareWithWindows(): () => void {
      const ends = [
        onOtherWindow((message) => {
          const { phase, code } = data.getState()
          const theirs = asText(asRecord(message)?.battleRoom)
          if (phase === 'idle' || !theirs) return
          const isSameRoom = theirs === code
          leave(!isSameRoom)
          data.setState({ phase: 'idle', code: isSameRoom ? code : '', failing: false })
        }),
        onForeground(() => {
          const { phase, code, myTeam } = data.getState()
          if (phase === 'idle' && code) enter(code, myTeam)
        }),
      ]
      return () => {
        for (const end of ends) end()
      }
    },
    announceFirstTurn(side: Side): void {
      firstTurn = side
      sendFirst()
    },
    announceTable(next: GamingTableChoices): void {
      if (isSameJson(table, next)) return
      table = next
      sendTable()
    },
    announceGameSize(size: number, gameType?: GameType): void {
      const next = exhaustiveRecord<GameSize>({ size, gameType })
      if (sameGameSize(gameSize, next)) return
      gameSize = next
      sendSize()
    },
    announcePrep(ids: readonly string[]): void {
      if (isSameJson(prepared, ids)) return
      prepared = ids
      sendPrep()
    },
    /** In doubles, announces that this phone tracks the battle for its pair. */
    announceBegan(): void {
      if (!isDoubles || hasBegun) return
      hasBegun = true
      send('began', { ...me(), at: Date.now() })
    },
    sendBeginRequest: (proposal: BeginProposal): void => send('beginReq', { ...proposal, ...me() }),
    answerBegin: ({ from, id }: IncomingProposal, approved: boolean, disposition?: string): void =>
      send('beginAns', withFields({ for: from, approved, disposition, id })),
    /** Tells the sender that their proposal is on this phone's screen. */
    holdingProposal: (seen: string): void => sendPrep({ seen }),
  }
}
