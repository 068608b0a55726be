import { createStore } from 'zustand/vanilla'
import type { ChannelClient } from '@/battle/channel'
import { syncLogStore } from '@/battle/syncLog'
import type { TextStore } from '@/platform/textStore'
import { onForeground } from '@/sync/times'
import { isLinked } from '../engine/battle'
import { armyToSend } from '../engine/choices'
import type { RunningEngine } from '../engine/engine'
import { type BattleLink, IDLE_LINK } from '../engine/link'
import type { BattleSession } from '../records'
import { applySessionPatch } from '../rules/sessionPatch'
import type { BattleStore } from '../store/battleStore'
import { adoptState, isFromOwnDevice, isOpponentPastMyTurn, theirBattlePosition } from './adopt'
import { createChangeRequests } from './changeRequests'
import { createFarewell } from './farewell'
import { createLiveSync } from './liveSync'
import type { LiveState, TeamAction } from './messages'
import { opponentLeftOutcome, type WayOfLeaving } from './partings'
import { setupChangeNotice } from './setupLines'
import { listTime, liveSnapshot } from './snapshot'
import { teamActionPatch } from './teamActions'
import { battleKeyOf, whoTracks } from './teamTracker'
import { editedArmyPatch, hasTheirList } from './theirArmy'
import { followTurnOrder } from './turnOrder'

/**
 * Keeps the running battle in sync with the other phone's. After any change, this player's state is sent at the end of
 * the current event, unless the other phone already has it.
 */
export function createBattleLink(
  store: BattleStore,
  engine: RunningEngine,
  client: ChannelClient,
  storage: TextStore,
) {
  /** The linked battle. Still set just after its end, so that its last points can be sent. */
  let linked: BattleSession | undefined
  /** The last state that was sent to the other phone, as text. */
  let told = ''
  /**
   * The other phone's latest state, held back while this player finishes a turn that the other phone has already left.
   */
  let waiting: LiveState | undefined
  const teamActions = new Set<string>()
  let isSettling = false

  const link = createStore<BattleLink>(() => IDLE_LINK)
  const changeRequests = createChangeRequests(link, store, engine, {
    request: (request) => sync.sendRequest(request),
    verdict: (verdict) => sync.sendVerdict(verdict),
    state: () => tell(true),
  })
  const farewell = createFarewell(storage, client)
  const sync = createLiveSync(client, {
    onState: receive,
    onStateRequest: welcome,
    onArmyRequest() {
      const list = engine.rosterOf(linked?.rosterId)
      if (linked && list)
        sync.sendArmy(armyToSend({ session: linked, link: IDLE_LINK }, list), listTime(list))
    },
    onArmy: (army) => store.updateSession((session) => editedArmyPatch(session, army), false),
    onTeamAction: recordOnce,
    onPartner,
    onEnd: (isAbandoned) => part(isAbandoned ? 'abandon' : 'end'),
    onConcede: () => part('concede'),
    onSolo: () => part('solo'),
    onRequest(request) {
      if (linked) changeRequests.receive(request)
    },
    onVerdict: changeRequests.receiveVerdict,
  })

  // ---- Sending ----

  /** Sends this player's state if it has changed, or in any case if `always` is set. */
  function tell(always = false): void {
    if (!linked) return
    const state = liveSnapshot(linked, engine.rosterOf(linked.rosterId))
    // Leave out the disposition while a setup change is unanswered: the other player may already have agreed to a new
    // one.
    if (linked.setupAsk) delete state.setup?.disposition
    // A new phase alone is no reason to send during the opponent's turn: their phone sets it.
    const news = JSON.stringify(state.activeTurn === 'me' ? state : { ...state, phase: undefined })
    if (news === told && !always) return
    told = news
    sync.push(state)
  }

  /** Sends everything to a phone that has come back: if it was restarted, it has forgotten what it was asked. */
  function welcome(): void {
    tell(true)
    // Repeat the last answer before this player's own request: two open requests could conflict.
    changeRequests.answerAgain()
    changeRequests.askAgain()
  }

  /** Sends the last points, then the farewell. */
  function leave(how: WayOfLeaving): void {
    if (!linked) return
    tell()
    sync.part(how, farewell.say(linked, how), liveSnapshot(linked))
  }

  /**
   * Joins or leaves the battle's room as needed, and sends the player's state if it has changed. Runs once per event,
   * after all of its changes.
   */
  function settle(): void {
    isSettling = false
    const { session } = store.data.getState()
    const now = session && isLinked(session) ? session : undefined
    if (now?.roomCode !== linked?.roomCode) {
      told = ''
      waiting = undefined
      changeRequests.forget()
    }
    linked = now
    sync.follow(now?.roomCode, now?.myRoomTeam, now && battleKeyOf(now))
    farewell.stay(now?.roomCode)
    if (waiting && now?.activeTurn === 'opponent') receive(waiting)
    tell()
  }

  function onChange(): void {
    const { session } = store.data.getState()
    if (linked && session && session.roomCode === linked.roomCode) linked = session
    if (isSettling) return
    isSettling = true
    queueMicrotask(settle)
  }

  // ---- Receiving ----

  function receive(state: LiveState, begun?: string): void {
    engine.carryOut((battle) => {
      if (!isLinked(battle.session) || isFromOwnDevice(battle.session, state)) return {}
      const isAsking = link.getState().outgoingRequest !== undefined
      const { patch: turnOrder = {}, notice } = followTurnOrder(battle, state, isAsking)
      const now = { ...battle, session: applySessionPatch(battle.session, turnOrder) }
      waiting = isOpponentPastMyTurn(now, state) ? state : undefined
      const patch = adoptState(now, state, changeRequests.haveBegun() ? undefined : begun)
      return { patch: { ...turnOrder, ...patch }, notice: notice ?? setupChangeNotice(now, patch) }
    })
    if (linked && !hasTheirList(linked, state)) sync.askForArmy()
  }

  function onPartner(state: LiveState, begun: string): void {
    if (!linked) return
    const tracker = whoTracks(linked, state, begun)
    if (tracker === 'partner') store.giveWay()
    // Send this phone's state again: the opponents have just received the teammate's.
    if (tracker === 'me') tell(true)
  }

  const part = (how: WayOfLeaving) =>
    engine.carryOut((battle) => opponentLeftOutcome(battle, how, waiting && theirBattlePosition(waiting)))

  /** Runs each teammate's action once. Ids are unique only per client: a reopened page counts from the start again. */
  function recordOnce(action: TeamAction, from: string): void {
    const ask = `${from} ${action.id}`
    if (teamActions.has(ask)) return
    teamActions.add(ask)
    engine.carryOut((battle) => ({ patch: teamActionPatch(battle, action) }))
  }

  const ends = [
    // Repeat an unanswered request when the app returns to the foreground: the answer may have been missed.
    onForeground(changeRequests.askAgain),
    store.data.subscribe((now, before) => {
      if (now.session !== before.session) onChange()
    }),
    // Tell the other phone when the player's list is edited during the battle.
    engine.data.subscribe((now, before) => {
      if (now.ownList !== before.ownList) onChange()
    }),
    sync.data.subscribe((now, before) => {
      link.setState(now)
      if (now.connected && !before.connected) welcome()
    }),
    syncLogStore.subscribe((log) => link.setState({ log })),
    link.subscribe((now) => engine.surround({ link: now })),
  ]
  const { propose, clearOutgoing } = changeRequests
  link.setState({
    propose,
    answerRequest(approved) {
      // If the player agrees to change the phase, drop the other phone's last state: it is out of date then.
      if (approved && link.getState().incomingRequest?.position) waiting = undefined
      changeRequests.answerRequest(approved)
    },
    clearOutgoing,
    reconnect: sync.reconnect,
    notifyEnd: (isAbandoned) => leave(isAbandoned ? 'abandon' : 'end'),
    notifyConcede: () => leave('concede'),
    notifySolo: () => leave('solo'),
  })
  onChange()

  return {
    stop(): void {
      for (const end of ends) end()
      sync.follow(undefined)
      farewell.stop()
    },
  }
}
