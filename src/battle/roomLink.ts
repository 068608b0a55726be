import type { RealtimeChannel } from '@supabase/supabase-js'
import { createStore } from 'zustand/vanilla'
import { isRecent } from '@/basics/isRecent'
import { asText, type UnknownRecord } from '@/basics/readers'
import { appActivity } from '@/platform/appState'
import { onNetworkLoss, onNetworkReturn } from '@/platform/network'
import { onOtherWindow, tellOtherWindows } from '@/platform/windows'
import { onForeground } from '@/sync/times'
import {
  backoffDelay,
  type ChannelClient,
  freshChannel,
  isInUse,
  leaveChannel,
  listen,
  retryDelay,
} from './channel'
import { BEACON_MS, livePeers, noteChannelFailure, PEER_TTL_MS, presenceTrackAllowed } from './presenceGuard'
import { logSync, setSyncTag } from './syncLog'

// Keeps this phone connected to the channel of its battle's room, and knows whether other phones are there.

/** After this long without any other phone, the player may continue the battle on this one alone. */
export const HAND_BACK_MS = 60_000
/** Interruptions of the channel that are shorter than this aren't shown. Only a lost network is shown at once. */
export const RELINK_SHOW_MS = 5000
const TICK_MS = 5000
const WATCHDOG_MS = { first: 30_000, longest: 300_000 }

export interface LinkFlags {
  /** This phone has joined the channel and hears another phone on it. */
  connected: boolean
  channelUp: boolean
  relinking: boolean
  /** The last try to reach the room has failed. */
  failing: boolean
  handBack: boolean
}

/** What a game's link sends, and which phones it listens to. */
export interface RoomProtocol {
  clientId: string
  channelOf(room: string): string
  /** Names of the events for a heartbeat and for asking for the state of the battle. */
  events: { here: string; want: string }
  /** What this phone sends about itself; undefined if it only watches. */
  about(): UnknownRecord | undefined
  /** Whether a phone that sends this about itself counts as present. */
  isPeer(id: string, about: UnknownRecord): boolean
  /**
   * Handlers of the game's own messages, by event name. The link itself handles heartbeats and requests for the
   * battle's state.
   */
  handlers: Record<string, (payload: UnknownRecord) => void>
  /** Called when another phone asks for the state of the battle. */
  onWant(): void
  /** Called when the channel has been joined, for the first time or again. */
  onJoined?(): void
  /** Called with what another phone tells about itself in its heartbeat. */
  onHere?(about: UnknownRecord, from: string): void
  /** Called when the number of other phones changes. */
  onPeers?(count: number): void
  /** Called if another part of the app is already in the room. This link then doesn't join. */
  onReplaced?(): void
}

/**
 * Calls `tell` with true once a condition has held for `duration` without a break, and with false when it no longer
 * does.
 */
function createSustained(duration: number, tell: (held: boolean) => void) {
  let timer: ReturnType<typeof setTimeout> | undefined
  return (holds: boolean): void => {
    if (holds) {
      timer ??= setTimeout(() => tell(true), duration)
      return
    }
    clearTimeout(timer)
    timer = undefined
    tell(false)
  }
}

export function createRoomLink(client: ChannelClient, protocol: RoomProtocol) {
  const { events } = protocol
  let { clientId } = protocol
  const data = createStore<LinkFlags>(() => ({
    connected: false,
    channelUp: false,
    relinking: false,
    failing: false,
    handBack: false,
  }))

  let room: string | undefined
  let channel: RealtimeChannel | undefined
  let joined = false
  /**
   * True until the room has been joined, and again after the network is lost: the missing connection is then shown at
   * once.
   */
  let isCut = true
  /**
   * When this window was last in front. Always later than the time of any window that was in front before it, even if
   * the phone's clock is set back.
   */
  let frontAt = 0
  let othersFrontAt = 0
  /**
   * Runs while the player has used another window more recently for this battle. Each message from that window restarts
   * it.
   */
  let shared: ReturnType<typeof setTimeout> | undefined
  let failures = 0
  let retry: ReturnType<typeof setTimeout> | undefined
  let tick: ReturnType<typeof setInterval> | undefined
  let ends: (() => void)[] = []

  /** When each of the other phones was last heard from, by client id. */
  const heard = new Map<string, number>()
  /** Client ids of the other phones that the channel's presence lists. */
  let present: readonly string[] = []
  let lastCount = 0
  let lastLogged = -1
  let lastSend = 0
  let lastTrack: number | undefined
  let outageSince: number | undefined
  let reopened = 0

  function set(flags: Partial<LinkFlags>): void {
    const now = data.getState()
    if (Object.entries(flags).some(([name, value]) => now[name as keyof LinkFlags] !== value))
      data.setState(flags)
  }
  /** How many other phones are present. */
  function peers(): number {
    const silent = present.filter((id) => Date.now() - (heard.get(id) ?? 0) >= PEER_TTL_MS)
    return livePeers(heard) + silent.length
  }

  const handBack = createSustained(HAND_BACK_MS, (held) => set({ handBack: held }))
  const relinking = createSustained(RELINK_SHOW_MS, (held) => set({ relinking: held }))

  function look(): void {
    // Don't keep times in the future: after the phone's clock is set back, silent phones would seem present until it
    // has caught up.
    for (const [id, at] of heard) heard.set(id, Math.min(at, Date.now()))
    const connected = joined && (livePeers(heard) > 0 || present.length > 0)
    set({ connected, channelUp: joined, failing: !joined && failures > 0 })
    const count = peers()
    if (count !== lastCount) protocol.onPeers?.(count)
    lastCount = count
    handBack(room !== undefined && !connected)
    const isDown = room !== undefined && !joined
    if (isDown && isCut) set({ relinking: true })
    else relinking(isDown)
  }

  function hear(from: unknown): void {
    const id = asText(from)
    if (id && id !== clientId) heard.set(id, Date.now())
    look()
  }

  // ---- Other windows ----

  const isBehind = () => shared !== undefined && appActivity() !== 'active'

  function setShared(isShared: boolean): void {
    clearTimeout(shared)
    shared = isShared ? setTimeout(setShared, PEER_TTL_MS, false) : undefined
  }

  function lookForWindows(asks = true): void {
    if (appActivity() === 'active') {
      frontAt = Math.max(Date.now(), othersFrontAt + 1)
      setShared(false)
    }
    tellOtherWindows({ inRoom: room, frontAt, asks }, true)
  }

  function hearWindow(message: unknown): void {
    const other = message as { inRoom?: string; frontAt?: number; asks?: boolean }
    if (other.inRoom !== room) return
    othersFrontAt = Math.max(othersFrontAt, other.frontAt ?? 0)
    // Note if the other window was in front more recently than this one. An earlier version of the app sends no
    // `frontAt`, so its window may be in front right now.
    if ((other.frontAt ?? Date.now()) > frontAt) setShared(true)
    if (other.asks) lookForWindows(false)
  }

  // ---- Sending ----

  async function broadcast(event: string, payload: object): Promise<void> {
    if (!channel) return
    try {
      if (channel.state !== 'joined') throw new Error(`the channel is ${channel.state}`)
      const answer = await channel.send({ type: 'broadcast', event, payload })
      if (answer !== 'ok') throw new Error(answer)
    } catch (error) {
      logSync(`send ${event} failed: ${error}`)
    }
  }

  function sendHere(): void {
    const about = protocol.about()
    if (!about) return
    lastSend = Date.now()
    void broadcast(events.here, { from: clientId, ...about })
  }
  const askForState = () => void broadcast(events.want, { from: clientId })

  /**
   * Adds this phone to the channel's presence, the only place where earlier versions of the app look for other phones.
   */
  function trackPresence(): void {
    const about = protocol.about()
    if (!about || !presenceTrackAllowed()) return
    lastTrack = Date.now()
    void channel?.track({ at: lastTrack, ...about }).catch(() => {})
  }
  const trackAgain = () => lastTrack !== undefined && trackPresence()

  // ---- Receiving ----

  const handlers: RoomProtocol['handlers'] = {
    ...protocol.handlers,
    [events.here]({ from, ...about }) {
      const id = asText(from)
      if (!id || id === clientId || !protocol.isPeer(id, about)) return
      const before = heard.get(id)
      hear(id)
      if (before === undefined || Date.now() - before >= PEER_TTL_MS) {
        logSync(`here: tracker ${id.slice(0, 4)}`)
        sendHere()
      }
      protocol.onHere?.(about, id)
    },
    [events.want]({ from }) {
      if (from === clientId) return
      sendHere()
      protocol.onWant()
    },
  }

  function onPresence(from: RealtimeChannel): void {
    const entries = Object.entries(from.presenceState<UnknownRecord>())
    present = entries.flatMap(([id, [first]]) =>
      id !== clientId && protocol.isPeer(id, first ?? {}) ? [id] : [],
    )
    if (entries.length !== lastLogged)
      logSync(`presence: ${entries.length} device(s), ${present.length} other tracker(s)`)
    lastLogged = entries.length
    look()
    if (lastTrack === undefined && present.some((id) => !heard.has(id))) trackPresence()
  }

  // ---- The channel ----

  function onStatus(of: RealtimeChannel, status: string): void {
    logSync(`channel: ${status}`)
    if (of !== channel) return
    joined = status === 'SUBSCRIBED'
    if (joined) isCut = false
    look()
    if (joined) {
      failures = 0
      trackAgain()
      sendHere()
      askForState()
      protocol.onJoined?.()
      return
    }
    if (status === 'CHANNEL_ERROR' && noteChannelFailure(lastTrack))
      logSync('presence: a track broke the channel; tracking paused')
    openLater()
  }

  function openLater(): void {
    clearTimeout(retry)
    retry = setTimeout(open, retryDelay(failures))
    failures += 1
    look()
  }

  /** Marks the connection as lost at once: the channel would look connected until its next heartbeat fails. */
  function onLoss(): void {
    logSync('the network is gone')
    joined = false
    isCut = true
    look()
    openLater()
  }

  function close(): void {
    clearInterval(tick)
    clearTimeout(retry)
    const old = channel
    channel = undefined
    joined = false
    if (old) leaveChannel(client, old)
    look()
  }

  function open(): void {
    close()
    if (room === undefined) return
    if (protocol.onReplaced && isInUse(client, protocol.channelOf(room))) {
      protocol.onReplaced()
      return
    }
    lookForWindows()
    setSyncTag(clientId.slice(0, 4))
    const config = { broadcast: { self: false }, presence: { key: clientId } }
    const opened = freshChannel(client, protocol.channelOf(room), { config })
    channel = opened
    listen(opened, handlers, () => opened === channel, 'link')
    opened.on('presence', { event: 'sync' }, () => {
      if (opened === channel) onPresence(opened)
    })
    opened.subscribe((status) => onStatus(opened, status))
    tick = setInterval(onTick, TICK_MS)
  }

  function onTick(): void {
    lookForWindows()
    if (joined && !isRecent(lastSend, BEACON_MS)) sendHere()
    look()
    watch()
  }

  /**
   * Reopens the channel from time to time while no other phone is heard, as a channel can look connected without
   * delivering anything.
   */
  function watch(): void {
    if (data.getState().connected) {
      outageSince = undefined
      reopened = 0
      return
    }
    const now = Date.now()
    outageSince ??= now
    const wait = backoffDelay(WATCHDOG_MS, reopened)
    if (isRecent(outageSince, wait, now)) return
    reopened += 1
    outageSince = now
    logSync(`watchdog: ${Math.round(wait / 1000)}s without peer → re-subscribe (attempt ${reopened})`)
    open()
  }

  function onReturn(): void {
    lookForWindows()
    logSync(`app resumed (channel ${channel?.state ?? 'none'})`)
    if (channel?.state === 'joined') {
      trackAgain()
      sendHere()
      askForState()
      return
    }
    openAnew()
  }

  function openAnew(): void {
    failures = 0
    open()
  }

  return {
    data,
    isJoined: () => joined,
    /**
     * Enters the room with this code, or leaves the room if there is no code. A device that returns to a battle passes
     * the `id` that it had there.
     */
    follow(code: string | undefined, id = clientId): void {
      if (code === room) return
      room = code
      clientId = id
      isCut = true
      // Forget the phones of the previous room, which may not be in this one.
      heard.clear()
      present = []
      outageSince = undefined
      handBack(false)
      relinking(false)
      for (const end of ends) end()
      ends =
        room === undefined
          ? []
          : [
              onForeground(onReturn),
              onOtherWindow(hearWindow),
              onNetworkLoss(onLoss),
              onNetworkReturn(openAnew),
            ]
      openAnew()
    },
    hear,
    /**
     * Whether the player last used another window for this battle. This window then ignores incoming changes, which
     * could overwrite the player's latest taps.
     */
    isBehind,
    /**
     * Asks the other phones for the state of the battle. Not in a window behind another one, which would ignore the
     * answer and ask again and again.
     */
    ask: () => !isBehind() && askForState(),
    /** Sends the other phones what `about` returns. Call it whenever that changes. */
    sendHere,
    /** `isLifeSign`: the message also serves as a heartbeat, so the next heartbeat can wait. */
    send(event: string, payload: object, isLifeSign = false): void {
      if (isLifeSign) lastSend = Date.now()
      void broadcast(event, payload)
    },
    reconnect(): void {
      logSync('manual reconnect')
      openAnew()
    },
  }
}
