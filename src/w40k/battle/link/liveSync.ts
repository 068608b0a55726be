import type { RealtimeChannel, RealtimeChannelOptions, SupabaseClient } from '@supabase/supabase-js'
import { createStore } from 'zustand/vanilla'
import { randomText } from '@/basics/ids'
import { onNetworkLoss, onNetworkReturn } from '@/platform/network'
import { onForeground } from '@/sync/times'
import { asRecord, asText, type Fields } from '@/w40k/lists/readers'
import type { BattleChangeRequest, Verdict } from '../engine/link'
import { type LiveState, type Seat, type TeamAction, wireRequest } from './messages'
import { BEACON_MS, livePeers, noteChannelFailure, PEER_TTL_MS, presenceTrackAllowed } from './presenceGuard'
import {
  acceptsTeamAction,
  asSeat,
  normalizeChangeRequest,
  normalizeLiveState,
  normalizeTeamAction,
  normalizeVerdict,
  sentByMe,
} from './readers'
import { logSync, setSyncTag } from './syncLog'

/** Keeps this phone on the channel of its battle's room, knows whether the other one is there, and carries messages. */

/** Without the other phone for so long, this one may move on alone. */
export const HAND_BACK_MS = 60_000
/** Shorter breaks of the channel are not worth a word. */
export const RELINK_SHOW_MS = 5000
const TICK_MS = 5000
const RETRY_MS = { first: 2500, longest: 10_000 }
const WATCHDOG_MS = { first: 30_000, longest: 300_000 }

export interface LiveSyncEvents {
  onState(state: LiveState): void
  onStateRequest(): void
  onTeamAction(action: TeamAction): void
  onEnd(): void
  onConcede(): void
  onSolo(): void
  onRequest(request: BattleChangeRequest): void
  onVerdict(verdict: Verdict): void
}

export interface LinkFlags {
  /** The channel is joined, and another phone heard on it. */
  connected: boolean
  channelUp: boolean
  relinking: boolean
  handBack: boolean
}

/** What the link uses of the backend's client. */
export type Channels = Pick<SupabaseClient, 'channel' | 'getChannels' | 'removeChannel'>

const doubling = ({ first, longest }: typeof RETRY_MS, times: number) => Math.min(first * 2 ** times, longest)

/** How long to wait before a channel is opened again that has failed so many times. */
export const retryDelay = (failures: number): number => doubling(RETRY_MS, failures)

/** Opens a channel anew: the client would hand out one that is still open under that name, with its old handlers. */
export function freshChannel(
  client: Channels,
  name: string,
  options: RealtimeChannelOptions,
): RealtimeChannel {
  for (const stale of client.getChannels().filter(({ topic }) => topic === `realtime:${name}`)) {
    logSync(`evicting a stale channel on ${name} (${stale.state})`)
    void client.removeChannel(stale)
  }
  return client.channel(name, options)
}

/** Hands each message to the handler of its event, while the channel is the one in use. */
export function listen(
  channel: RealtimeChannel,
  handlers: Record<string, (payload: Fields) => void>,
  isInUse: () => boolean,
  who: string,
): void {
  for (const [event, handle] of Object.entries(handlers))
    channel.on('broadcast', { event }, ({ payload }) => {
      if (!isInUse()) return
      try {
        handle(asRecord(payload) ?? {})
      } catch (error) {
        // On a phone, what escapes here ends the app.
        logSync(`${who} on${event.slice(0, 1).toUpperCase()}${event.slice(1)} threw: ${error}`)
      }
    })
}

/** Tells once something has held without a break for so long, and when it no longer does. */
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

export function createLiveSync(client: Channels, events: LiveSyncEvents) {
  const clientId = randomText(10)
  const data = createStore<LinkFlags>(() => ({
    connected: false,
    channelUp: false,
    relinking: false,
    handBack: false,
  }))

  let room: string | undefined
  let seat: Seat | undefined
  let channel: RealtimeChannel | undefined
  let joined = false
  let failures = 0
  let retry: ReturnType<typeof setTimeout> | undefined
  let tick: ReturnType<typeof setInterval> | undefined
  let ends: (() => void)[] = []

  /** Other phones by their client ids: when each was last heard, and whose side it plays in doubles. */
  const heard = new Map<string, number>()
  const seats = new Map<string, Seat>()
  /** Others that the channel's presence shows. */
  let present = 0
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
  const handBack = createSustained(HAND_BACK_MS, (held) => set({ handBack: held }))
  const relinking = createSustained(RELINK_SHOW_MS, (held) => set({ relinking: held }))

  function look(): void {
    const connected = joined && (livePeers(heard) > 0 || present > 0)
    set({ connected, channelUp: joined })
    handBack(room !== undefined && !connected)
    relinking(room !== undefined && !joined)
  }

  // ---- Who is there ----

  /** A partner's phone is no opponent. */
  const isPartner = (team: unknown) => seat !== undefined && team === seat

  /** Whether the message comes from the other side. */
  function isOpposing(from: unknown, team?: unknown): boolean {
    if (from === clientId) return false
    const id = asText(from)
    const stated = asSeat(team)
    if (id && stated) seats.set(id, stated)
    return !isPartner(stated ?? (id && seats.get(id)))
  }

  function hear(from: unknown): void {
    const id = asText(from)
    if (id) heard.set(id, Date.now())
    look()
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
  const send = (event: string, payload: object = {}) => void broadcast(event, { ...payload, _from: clientId })

  function sendHere(): void {
    lastSend = Date.now()
    void broadcast('here', { from: clientId, role: 'tracker', team: seat })
  }
  const askForState = () => void broadcast('want-state', { from: clientId })

  /** For phones of earlier versions, which look for others in the presence alone. */
  function trackPresence(): void {
    if (!presenceTrackAllowed()) return
    lastTrack = Date.now()
    void channel?.track({ at: lastTrack, role: 'tracker', team: seat }).catch(() => {})
  }
  const trackAgain = () => lastTrack !== undefined && trackPresence()

  // ---- Receiving ----

  /** A message that the battle can't take must not keep the next one from it. */
  function deliver<Name extends keyof LiveSyncEvents>(
    name: Name,
    ...args: Parameters<LiveSyncEvents[Name]>
  ): void {
    try {
      ;(events[name] as (...given: unknown[]) => void)(...args)
    } catch (error) {
      logSync(`${name === 'onState' ? 'onRemote' : name} threw: ${error}`)
    }
  }

  const handlers: Record<string, (payload: Fields) => void> = {
    state(payload) {
      if (sentByMe(payload, clientId))
        return logSync('drop: my own state came back (sent before the channel joined)')
      if (!isOpposing(payload._from, payload._team)) return
      hear(payload._from)
      const state = normalizeLiveState(payload)
      if (state) deliver('onState', state)
    },
    here({ from, role, team }) {
      const id = asText(from)
      if (!id || role === 'watch' || !isOpposing(id, team)) return
      const before = heard.get(id)
      hear(id)
      if (before !== undefined && Date.now() - before < PEER_TTL_MS) return
      logSync(`here: tracker ${id.slice(0, 4)}`)
      sendHere()
    },
    'want-state'({ from }) {
      if (from === clientId) return
      sendHere()
      deliver('onStateRequest')
    },
    act(payload) {
      const sender = { team: payload._team, from: payload._from }
      const action = acceptsTeamAction(sender, { team: seat, clientId }) && normalizeTeamAction(payload)
      if (!action) return
      logSync(`recv: act ${action.kind} ${action.name} (teammate)`)
      deliver('onTeamAction', action)
    },
    end({ _from }) {
      if (!isOpposing(_from)) return
      logSync('recv: end (opponent ended/abandoned)')
      deliver('onEnd')
    },
    concede({ _from }) {
      if (!isOpposing(_from)) return
      logSync('recv: concede (opponent conceded, their loss)')
      deliver('onConcede')
    },
    solo({ _from }) {
      if (!isOpposing(_from)) return
      logSync('recv: solo (opponent went solo)')
      deliver('onSolo')
    },
    request(payload) {
      const request = isOpposing(payload._from) && normalizeChangeRequest(payload)
      if (!request) return
      logSync(`recv: request ${request.kind} (${request.id})`)
      deliver('onRequest', request)
    },
    verdict(payload) {
      const verdict = isOpposing(payload._from) && normalizeVerdict(payload)
      if (!verdict) return
      logSync(`recv: verdict ${verdict.approved ? 'approved' : 'declined'} (${verdict.id})`)
      deliver('onVerdict', verdict)
    },
  }

  function onPresence(from: RealtimeChannel): void {
    const entries = Object.entries(from.presenceState<Fields>())
    const others = entries.filter(([id, [first]]) => first?.role !== 'watch' && isOpposing(id, first?.team))
    if (entries.length !== lastLogged)
      logSync(`presence: ${entries.length} device(s), ${others.length} other tracker(s)`)
    lastLogged = entries.length
    present = others.length
    look()
    if (lastTrack === undefined && others.some(([id]) => !heard.has(id))) trackPresence()
  }

  // ---- The channel ----

  function onStatus(of: RealtimeChannel, status: string): void {
    logSync(`channel: ${status}`)
    if (of !== channel) return
    joined = status === 'SUBSCRIBED'
    look()
    if (joined) {
      failures = 0
      trackAgain()
      sendHere()
      askForState()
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
  }

  /** The channel itself would look sound until its next sign of life is missed. */
  function onLoss(): void {
    logSync('the network is gone')
    joined = false
    look()
    openLater()
  }

  function close(): void {
    clearInterval(tick)
    clearTimeout(retry)
    const old = channel
    channel = undefined
    joined = false
    if (old) void client.removeChannel(old)
    look()
  }

  function open(): void {
    close()
    if (room === undefined) return
    setSyncTag(clientId.slice(0, 4))
    const config = { broadcast: { self: false }, presence: { key: clientId } }
    const opened = freshChannel(client, `quorvel-game-${room}`, { config })
    channel = opened
    listen(opened, handlers, () => opened === channel, 'link')
    opened.on('presence', { event: 'sync' }, () => {
      if (opened === channel) onPresence(opened)
    })
    opened.subscribe((status) => onStatus(opened, status))
    tick = setInterval(onTick, TICK_MS)
  }

  function onTick(): void {
    if (joined && Date.now() - lastSend >= BEACON_MS) sendHere()
    look()
    watch()
  }

  /** A channel can look sound and carry nothing: without the other phone it is opened anew from time to time. */
  function watch(): void {
    if (data.getState().connected) {
      outageSince = undefined
      reopened = 0
      return
    }
    const now = Date.now()
    outageSince ??= now
    const wait = doubling(WATCHDOG_MS, reopened)
    if (now - outageSince < wait) return
    reopened += 1
    outageSince = now
    logSync(`watchdog: ${Math.round(wait / 1000)}s without peer → re-subscribe (attempt ${reopened})`)
    open()
  }

  function onReturn(): void {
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
    /** Goes to the room of the running battle, or leaves it. */
    follow(code: string | undefined, team?: Seat): void {
      seat = team
      if (code === room) return
      room = code
      // Who was in another room says nothing about this one.
      heard.clear()
      seats.clear()
      present = 0
      outageSince = undefined
      handBack(false)
      relinking(false)
      for (const end of ends) end()
      ends =
        room === undefined ? [] : [onForeground(onReturn), onNetworkLoss(onLoss), onNetworkReturn(openAnew)]
      open()
    },
    push(state: LiveState): void {
      // The other phone gets the whole state as soon as the channel is up again.
      if (!joined) return
      lastSend = Date.now()
      send('state', { ...state, _team: seat })
    },
    notifyEnd: () => send('end'),
    notifyConcede: () => send('concede'),
    notifySolo: () => send('solo'),
    sendRequest: (request: BattleChangeRequest) => send('request', wireRequest(request)),
    sendVerdict: (verdict: Verdict) => send('verdict', verdict),
    reconnect(): void {
      logSync('manual reconnect')
      openAnew()
    },
  }
}
