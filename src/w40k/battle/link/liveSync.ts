import { randomText } from '@/basics/ids'
import { asRecord, asText, type UnknownRecord } from '@/basics/readers'
import type { ChannelClient } from '@/battle/channel'
import { createRoomLink } from '@/battle/roomLink'
import { logSync } from '@/battle/syncLog'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { readSharedArmy } from '@/w40k/sharing/sharedArmy'
import type { BattleChangeRequest, Verdict } from '../engine/link'
import { type LiveState, type RoomTeam, type TeamAction, wireRequest } from './messages'
import type { WayOfLeaving } from './partings'
import {
  acceptsTeamAction,
  asRoomTeam,
  normalizeChangeRequest,
  normalizeLiveState,
  normalizeTeamAction,
  normalizeVerdict,
  sentByMe,
} from './readers'

// Carries the messages of a linked battle between the phones in its room.

export const gameChannel = (room: string): string => `quorvel-game-${room}`

/** The messages with which a phone leaves the battle. */
const PARTINGS: Record<WayOfLeaving, { event: string; payload?: object }> = {
  end: { event: 'end' },
  abandon: { event: 'end', payload: { abandoned: true } },
  concede: { event: 'concede' },
  solo: { event: 'solo' },
}

export const isWayOfLeaving = (value: unknown) => typeof value === 'string' && Object.hasOwn(PARTINGS, value)

/** The message for one way of leaving. Earlier messages may be lost, so it repeats the last points and a concession. */
export function partingMessage(how: WayOfLeaving, partings: readonly WayOfLeaving[], last: object) {
  const { event, payload } = PARTINGS[how]
  return { event, payload: { ...payload, last, ...(partings.includes('concede') && { conceded: true }) } }
}

/** Sent when a phone begins to watch the battle. Phones that have left the battle then say so again. */
export const WATCHING_EVENT = 'watching'

export interface LiveSyncEvents {
  /** Called with the state of the opponent's phone. `begun` identifies its battle, see `battleKeyOf`. */
  onState(state: LiveState, begun?: string): void
  onStateRequest(): void
  onArmyRequest(): void
  onArmy(army: SharedArmy): void
  onTeamAction(action: TeamAction, from: string): void
  /** Called with the state of a teammate's phone that tracks the same side. */
  onPartner(state: LiveState, begun: string): void
  onEnd(isAbandoned: boolean): void
  onConcede(): void
  onSolo(): void
  onRequest(request: BattleChangeRequest): void
  onVerdict(verdict: Verdict): void
}

export function createLiveSync(client: ChannelClient, events: LiveSyncEvents) {
  const clientId = randomText(10)
  let room: string | undefined
  let seat: RoomTeam | undefined
  /** Identifies this device's battle, see `battleKeyOf`. */
  let begun: string | undefined
  /** In doubles: which pair each of the other phones belongs to, by client id. */
  const seats = new Map<string, RoomTeam>()
  /** Client ids of other windows on this device, which have the same battle. */
  const windows = new Set<string>()

  /** In doubles, whether this phone belongs to the given pair. */
  const isPartner = (team: unknown) => seat !== undefined && team === seat

  /** Whether the message comes from the other side. */
  function isOpposing(from: unknown, team?: unknown, battle?: unknown): boolean {
    if (from === clientId) return false
    const id = asText(from)
    const stated = asRoomTeam(team)
    if (id && stated) seats.set(id, stated)
    if (id && begun !== undefined && battle === begun) windows.add(id)
    return !(id && windows.has(id)) && !isPartner(stated ?? (id && seats.get(id)))
  }

  /** An error in handling one message must not block the next. */
  function deliver<Name extends keyof LiveSyncEvents>(
    name: Name,
    ...args: Parameters<LiveSyncEvents[Name]>
  ): void {
    if (link.isBehind()) return
    try {
      ;(events[name] as (...given: unknown[]) => void)(...args)
    } catch (error) {
      logSync(`${name === 'onState' ? 'onRemote' : name} threw: ${error}`)
    }
  }

  const isTheirs = ({ _from, _team, _begun }: UnknownRecord) => isOpposing(_from, _team, _begun)

  /**
   * Whether the phone that leaves the battle is an opponent's. The state in its message (`last`) tells, even if this is
   * the first message from that phone.
   */
  function isTheirParting({ _from, last }: UnknownRecord): boolean {
    const { _team, _begun } = asRecord(last) ?? {}
    return isOpposing(_from, _team, _begun)
  }

  const readLast = ({ last }: UnknownRecord) => asRecord(last) && handlers.state?.(asRecord(last)!)

  const handlers: Record<string, (payload: UnknownRecord) => void> = {
    state(payload) {
      if (sentByMe(payload, clientId))
        return logSync('drop: my own state came back (sent before the channel joined)')
      const isOpponent = isTheirs(payload)
      const battle = asText(payload._begun)
      // Ignore other windows of this device, even if the player has picked another list there.
      if (!isOpponent && (!battle || battle === begun || windows.has(String(payload._from)))) return
      const state = normalizeLiveState(payload)
      if (isOpponent) link.hear(payload._from)
      if (state && isOpponent) deliver('onState', state, battle)
      else if (state && battle) deliver('onPartner', state, battle)
    },
    'want-army'(payload) {
      if (isTheirs(payload)) deliver('onArmyRequest')
    },
    army(payload) {
      const shared = isTheirs(payload) && readSharedArmy(payload.army)
      if (shared) deliver('onArmy', { ...shared, editedAt: asText(payload.listAt) })
    },
    act(payload) {
      const sender = { team: payload._team, from: payload._from }
      const action = acceptsTeamAction(sender, { team: seat, clientId }) && normalizeTeamAction(payload)
      if (!action) return
      logSync(`recv: act ${action.kind} ${action.name} (teammate)`)
      deliver('onTeamAction', action, String(payload._from))
    },
    end(payload) {
      if (payload.conceded === true) return handlers.concede?.(payload)
      if (!isTheirParting(payload)) return
      logSync('recv: end (opponent ended/abandoned)')
      readLast(payload)
      deliver('onEnd', payload.abandoned === true)
    },
    concede(payload) {
      if (!isTheirParting(payload)) return
      logSync('recv: concede (opponent conceded, their loss)')
      readLast(payload)
      deliver('onConcede')
    },
    solo(payload) {
      if (!isTheirParting(payload)) return
      logSync('recv: solo (opponent went solo)')
      readLast(payload)
      deliver('onSolo')
    },
    request(payload) {
      const request = isTheirs(payload) && normalizeChangeRequest(payload)
      if (!request) return
      logSync(`recv: request ${request.kind} (${request.id})`)
      deliver('onRequest', request)
    },
    verdict(payload) {
      const verdict = isTheirs(payload) && normalizeVerdict(payload)
      if (!verdict) return
      logSync(`recv: verdict ${verdict.approved ? 'approved' : 'declined'} (${verdict.id})`)
      deliver('onVerdict', verdict)
    },
  }

  const link = createRoomLink(client, {
    clientId,
    channelOf: gameChannel,
    events: { here: 'here', want: 'want-state' },
    about: () => ({ role: 'tracker', team: seat, begun }),
    isPeer: (id, { role, team, begun: battle }) => role !== 'watch' && isOpposing(id, team, battle),
    handlers,
    onWant: () => deliver('onStateRequest'),
  })
  /**
   * Adds `_begun`, the key of this device's battle, to every message. By this key, other windows of the device
   * recognise that the message isn't the opponent's, even if it is the first that they receive.
   */
  const send = (event: string, payload: object = {}) =>
    link.send(event, { ...payload, _begun: begun, _from: clientId })
  const wireState = (state: LiveState) => ({ ...state, _begun: begun, _team: seat, _from: clientId })

  return {
    data: link.data,
    /**
     * Joins the room of the running battle, or leaves it. `battle` identifies this phone's battle, see `battleKeyOf`.
     */
    follow(code: string | undefined, team?: RoomTeam, battle?: string): void {
      seat = team
      begun = battle
      if (code !== room) {
        seats.clear()
        windows.clear()
      }
      room = code
      link.follow(code)
    },
    push(state: LiveState): void {
      // Send nothing while the channel is down: the other phone gets the whole state as soon as it is up again.
      if (link.isJoined()) link.send('state', wireState(state), true)
    },
    askForArmy: () => send('want-army'),
    sendArmy: (army: SharedArmy, listAt: string) => send('army', { army, listAt }),
    /**
     * Tells the other phones how this one leaves the battle. If the player conceded first, `partings` is `['concede',
     * 'end']`.
     */
    part(how: WayOfLeaving, partings: readonly WayOfLeaving[], state: LiveState): void {
      const { event, payload } = partingMessage(how, partings, wireState(state))
      send(event, payload)
    },
    sendRequest: (request: BattleChangeRequest) => send('request', wireRequest(request)),
    sendVerdict: (verdict: Verdict) => send('verdict', verdict),
    reconnect: link.reconnect,
  }
}
