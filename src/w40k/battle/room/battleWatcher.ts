import type { RealtimeChannel } from '@supabase/supabase-js'
import { createStore } from 'zustand/vanilla'
import { withFields } from '@/basics/fields'
import { randomText } from '@/basics/ids'
import { asText, type UnknownRecord } from '@/basics/readers'
import { type ChannelClient, freshChannel, leaveChannel, listen, retryDelay } from '@/battle/channel'
import { livePeers, PEER_TTL_MS } from '@/battle/presenceGuard'
import { logSync } from '@/battle/syncLog'
import { onForeground } from '@/sync/times'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { readSharedArmy } from '@/w40k/sharing/sharedArmy'
import { WATCHING_EVENT } from '../link/liveSync'
import type { LiveState, RoomTeam, TeamAction } from '../link/messages'
import { asRoomTeam, normalizeLiveState, sentByMe } from '../link/readers'

// Follows a battle that other phones track, without counting as one of them.

const TICK_MS = 5000

export interface TrackingPhone {
  team?: RoomTeam
  from?: string
  /** The tracking phone has left the battle: it only repeats its last state for phones that come later. */
  hasLeft?: true
}

export interface BattleWatcherEvents {
  onState(state: LiveState, tracker: TrackingPhone): void
  /**
   * Called at each heartbeat of a phone that tracks the battle. Heartbeats are repeated, whereas a message with the
   * battle's state can get lost.
   */
  onHere?(tracker: TrackingPhone): void
  /** Another player's army as it is now: lists can be edited during the battle. */
  onArmy?(army: SharedArmy): void
  /** Called when the battle has ended or, with `isSolo`, only the link between the phones. */
  onEnd?(isSolo: boolean): void
}

export function createBattleWatcher(client: ChannelClient, events: BattleWatcherEvents) {
  const clientId = randomText(10)
  const data = createStore(() => ({ trackers: 0, channelUp: false }))
  let code: string | undefined
  let channel: RealtimeChannel | undefined
  let failures = 0
  let retry: ReturnType<typeof setTimeout> | undefined
  let tick: ReturnType<typeof setInterval> | undefined
  let endForeground = () => {}
  const heard = new Map<string, number>()
  let present: string[] = []
  let army: SharedArmy | undefined

  function send(event: string, payload: object): boolean {
    if (channel?.state !== 'joined') return false
    void channel.send({ type: 'broadcast', event, payload }).catch((error: unknown) => {
      logSync(`watch: ${event} failed: ${error}`)
    })
    return true
  }
  function askForState(): void {
    send('want-state', { from: clientId })
    if (events.onArmy) send('want-army', { _from: clientId })
  }
  const tellArmy = () => army && send('army', { army, _from: clientId })

  function recount(): void {
    const now = Date.now()
    const silent = present.filter((id) => now - (heard.get(id) ?? 0) >= PEER_TTL_MS)
    const trackers = livePeers(heard) + silent.length
    const before = data.getState().trackers
    if (trackers === before) return
    data.setState({ trackers })
    if (trackers > before) askForState()
  }

  function hear(from: unknown): void {
    const id = asText(from)
    if (!id || id === clientId) return
    heard.set(id, Date.now())
    recount()
  }

  const handlers: Record<string, (payload: UnknownRecord) => void> = {
    state(payload) {
      if (sentByMe(payload, clientId)) return
      const hasLeft = payload._left === true || undefined
      if (!hasLeft) hear(payload._from)
      const state = normalizeLiveState(payload)
      const tracker = { team: asRoomTeam(payload._team), from: asText(payload._from), hasLeft }
      if (state) events.onState(state, withFields<TrackingPhone>(tracker))
    },
    here({ from, role, team }) {
      if (role === 'watch') return
      hear(from)
      events.onHere?.(withFields<TrackingPhone>({ team: asRoomTeam(team), from: asText(from) }))
    },
    army(payload) {
      const shared = readSharedArmy(payload.army)
      if (shared) events.onArmy?.(shared)
    },
    // A phone has joined, and may have missed this player's army.
    'want-state': tellArmy,
    end() {
      logSync('watch: battle ended')
      events.onEnd?.(false)
    },
    solo() {
      logSync('watch: the tracker went solo')
      events.onEnd?.(true)
    },
  }

  function close(): void {
    clearInterval(tick)
    clearTimeout(retry)
    const old = channel
    channel = undefined
    heard.clear()
    present = []
    if (old) leaveChannel(client, old)
    data.setState({ trackers: 0, channelUp: false })
  }

  function open(): void {
    close()
    if (code === undefined) return
    const config = { broadcast: { self: false }, presence: { key: clientId } }
    const opened = freshChannel(client, `quorvel-game-${code}`, { config })
    channel = opened
    listen(opened, handlers, () => opened === channel, 'watch')
    opened.on('presence', { event: 'sync' }, () => {
      if (opened !== channel) return
      const entries = Object.entries(opened.presenceState<UnknownRecord>())
      present = entries.flatMap(([id, [first]]) => (id === clientId || first?.role === 'watch' ? [] : id))
      recount()
    })
    opened.subscribe((status) => {
      if (opened !== channel) return
      data.setState({ channelUp: status === 'SUBSCRIBED' })
      if (status === 'SUBSCRIBED') {
        failures = 0
        askForState()
        send(WATCHING_EVENT, { from: clientId })
        tellArmy()
        return
      }
      clearTimeout(retry)
      retry = setTimeout(open, retryDelay(failures))
      failures += 1
    })
    tick = setInterval(recount, TICK_MS)
  }

  function onReturn(): void {
    if (channel?.state === 'joined') return
    failures = 0
    open()
  }

  return {
    data,
    /** Follows the battle in the room `next`, or stops if it is undefined. */
    follow(next: string | undefined): void {
      if (next === code) return
      code = next
      failures = 0
      endForeground()
      endForeground = code === undefined ? () => {} : onForeground(onReturn)
      open()
    },
    /** Sends this player's army to the phones that track the battle, if it has changed. */
    bring(next: SharedArmy | undefined): void {
      if (next === army) return
      army = next
      tellArmy()
    },
    /** Asks the trackers for the state of the battle. */
    askForState,
    /**
     * Asks the teammate's phone that tracks the battle to use a stratagem or ability. Returns whether the message was
     * sent.
     */
    sendTeamAction(action: TeamAction, team: RoomTeam): boolean {
      const isSent = send('act', { ...action, _team: team, _from: clientId })
      logSync(`send act ${action.kind} ${action.name}${isSent ? '' : ' failed: no channel'}`)
      return isSent
    },
  }
}
