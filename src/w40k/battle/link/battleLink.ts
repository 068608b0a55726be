import { createStore } from 'zustand/vanilla'
import type { Channels } from '@/battle/channel'
import { syncLog } from '@/battle/syncLog'
import type { TextStore } from '@/platform/textStore'
import { onForeground } from '@/sync/times'
import { isLinked } from '../engine/battle'
import { armyToTell } from '../engine/choices'
import type { RunningEngine } from '../engine/engine'
import { type BattleLink, IDLE_LINK } from '../engine/link'
import type { BattleSession } from '../records'
import { applySessionPatch } from '../rules/sessionPatch'
import type { BattleStore } from '../store/battleStore'
import { adoptState, isOwnState, mustWait, theirPosition } from './adopt'
import { createFarewell } from './farewell'
import { createLiveSync } from './liveSync'
import type { LiveState, TeamAction } from './messages'
import { type Parting, partingOutcome } from './partings'
import { createQuestions } from './questions'
import { gameNotice } from './setupLines'
import { listTime, liveSnapshot } from './snapshot'
import { teamActionPatch } from './teamActions'
import { beginningOf, whoTracks } from './teamTracker'
import { hasTheirList, takeArmy } from './theirArmy'
import { followTurnOrder } from './turnOrder'

/**
 * Keeps the running battle in step with the one on the other phone. Whatever changes the battle, this phone's side is
 * sent once the event is over, and only if the other phone doesn't know it yet.
 */
export function createBattleLink(
  store: BattleStore,
  engine: RunningEngine,
  client: Channels,
  storage: TextStore,
) {
  /** The battle as it was last while linked. */
  let linked: BattleSession | undefined
  /** What the other phone has been told. */
  let told = ''
  /** Their latest state, while this player still plays a turn that they have left behind. */
  let waiting: LiveState | undefined
  const teamActions = new Set<string>()
  let isSettling = false

  const link = createStore<BattleLink>(() => IDLE_LINK)
  const questions = createQuestions(link, store, engine, {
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
        sync.sendArmy(armyToTell({ session: linked, link: IDLE_LINK }, list), listTime(list))
    },
    onArmy: (army) => store.updateSession((session) => takeArmy(session, army), false),
    onTeamAction: recordOnce,
    onPartner,
    onEnd: (isAbandoned) => part(isAbandoned ? 'abandon' : 'end'),
    onConcede: () => part('concede'),
    onSolo: () => part('solo'),
    onRequest(request) {
      if (linked) questions.receive(request)
    },
    onVerdict: questions.receiveVerdict,
  })

  // ---- What this phone tells ----

  /** Without `always` only where it says something new. */
  function tell(always = false): void {
    if (!linked) return
    const state = liveSnapshot(linked, engine.rosterOf(linked.rosterId))
    // The other player may have agreed to another one, and this phone not have heard of it yet.
    if (linked.setupAsk) delete state.setup?.disposition
    // The phases of their own turn they know best.
    const news = JSON.stringify(state.activeTurn === 'me' ? state : { ...state, phase: undefined })
    if (news === told && !always) return
    told = news
    sync.push(state)
  }

  /** The other phone is here again. One that was started anew has forgotten what it was asked. */
  function welcome(): void {
    tell(true)
    // First what they wait for: an own question that follows their answered one doesn't cross it.
    questions.answerAgain()
    questions.askAgain()
  }

  /** After the last points. */
  function leave(how: Parting): void {
    if (!linked) return
    tell()
    sync.part(how, farewell.say(linked, how), liveSnapshot(linked))
  }

  /** Once the event is over. */
  function settle(): void {
    isSettling = false
    const { session } = store.data.getState()
    const now = session && isLinked(session) ? session : undefined
    if (now?.roomCode !== linked?.roomCode) {
      told = ''
      waiting = undefined
      questions.forget()
    }
    linked = now
    sync.follow(now?.roomCode, now?.myRoomTeam, now && beginningOf(now))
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

  // ---- What this phone hears ----

  function receive(state: LiveState, begun?: string): void {
    engine.carryOut((battle) => {
      if (!isLinked(battle.session) || isOwnState(battle.session, state)) return {}
      const isAsking = link.getState().outgoingRequest !== undefined
      const { patch: turnOrder = {}, notice } = followTurnOrder(battle, state, isAsking)
      const now = { ...battle, session: applySessionPatch(battle.session, turnOrder) }
      waiting = mustWait(now, state) ? state : undefined
      const patch = adoptState(now, state, questions.haveBegun() ? undefined : begun)
      return { patch: { ...turnOrder, ...patch }, notice: notice ?? gameNotice(now, patch) }
    })
    if (linked && !hasTheirList(linked, state)) sync.askForArmy()
  }

  function onPartner(state: LiveState, begun: string): void {
    if (!linked) return
    const tracker = whoTracks(linked, state, begun)
    if (tracker === 'partner') store.giveWay()
    // What the other side heard last was theirs.
    if (tracker === 'me') tell(true)
  }

  const part = (how: Parting) =>
    engine.carryOut((battle) => partingOutcome(battle, how, waiting && theirPosition(waiting)))

  /** Another phone, or the same one after its page was opened anew, counts its asks from the start. */
  function recordOnce(action: TeamAction, from: string): void {
    const ask = `${from} ${action.id}`
    if (teamActions.has(ask)) return
    teamActions.add(ask)
    engine.carryOut((battle) => ({ patch: teamActionPatch(battle, action) }))
  }

  const ends = [
    // The answer may have come while the player was away.
    onForeground(questions.askAgain),
    store.data.subscribe((now, before) => {
      if (now.session !== before.session) onChange()
    }),
    // It can be edited while it is played, also on another device.
    engine.data.subscribe((now, before) => {
      if (now.ownList !== before.ownList) onChange()
    }),
    sync.data.subscribe((now, before) => {
      link.setState(now)
      if (now.connected && !before.connected) welcome()
    }),
    syncLog.subscribe((log) => link.setState({ log })),
    link.subscribe((now) => engine.surround({ link: now })),
  ]
  const { propose, clearOutgoing } = questions
  link.setState({
    propose,
    answerRequest(approved) {
      // They leave the place where they waited.
      if (approved && link.getState().incomingRequest?.position) waiting = undefined
      questions.answerRequest(approved)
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
