import type { StoreApi } from 'zustand/vanilla'
import { withFields } from '@/basics/fields'
import { asRecord } from '@/basics/readers'
import { tr } from '@/i18n/tr'
import type { RunningEngine } from '../engine/engine'
import type { BattleChangeRequest, BattleLink, Verdict } from '../engine/link'
import type { BattleStore } from '../store/battleStore'
import { isSameTurn } from './adopt'
import { approvedPositionPatch, requestOutcome, verdictOn } from './answers'
import { normalizeChangeRequest } from './readers'
import { lateApprovalOutcome } from './turnOrder'

/** Sends messages to the other phone. */
interface MessageSender {
  request(request: BattleChangeRequest): void
  verdict(verdict: Verdict): void
  /** Sends this player's whole state. */
  state(): void
}

const lateDeclined = (name: string | undefined) => ({
  title: tr('Not Approved'),
  message: tr(
    '{v} declined the setup change you made while they were away. It applies only on this device: change it back, or agree on it.',
    { v: name || tr('Your opponent') },
  ),
})

/** Names of the shared fields that a request would change, such as the points limit. */
const changedFieldsOf = ({ position, setup }: BattleChangeRequest): readonly string[] =>
  Object.keys(withFields<object>({ position, firstTurn: setup?.firstTurn, ...setup?.shared }))

/** Questions about changes that the other player has to approve. Each player can have only one open. */
export function createChangeRequests(
  link: StoreApi<BattleLink>,
  store: BattleStore,
  engine: RunningEngine,
  say: MessageSender,
) {
  let onApproval: ((verdict: Verdict) => void) | undefined
  /** Our answers by question id, kept for a phone that has missed one. */
  const answered = new Map<string, Verdict>()
  let lastOnSetup: Verdict | undefined

  function clearOutgoing(): void {
    onApproval = undefined
    link.setState({ outgoingRequest: undefined, outgoingDeclined: false })
  }

  /** What the other player still has to approve: the open request, or else the changes made while they were away. */
  const ownQuestion = () =>
    link.getState().outgoingRequest ?? normalizeChangeRequest(store.data.getState().session?.unsentSetup)

  /** Call this when the phones are connected again: the open question or its answer may have been lost. */
  function askAgain(): void {
    const { session } = store.data.getState()
    const { position } = link.getState().outgoingRequest ?? {}
    // Withdraw a request to change the phase if its turn is over by now.
    if (session && position && !isSameTurn(position, session)) clearOutgoing()
    const request = ownQuestion()
    if (request) say.request(request)
  }

  function answerRequest(approved: boolean): void {
    const { incomingRequest: request } = link.getState()
    if (!request) return
    link.setState({ incomingRequest: undefined })
    engine.carryOut((battle) => {
      const verdict = verdictOn(battle, request, approved)
      answered.set(request.id, verdict)
      if (request.kind === 'setup') lastOnSetup = verdict
      // If it is too late to change who begins, send our state first: it shows the other phone why.
      if (approved && request.setup?.firstTurn && !verdict.firstTurn) say.state()
      say.verdict(verdict)
      return approved ? requestOutcome(battle, request) : {}
    })
  }

  /**
   * If both players ask to change the same thing, such as the points limit, the request with the smaller id wins.
   * Declines the other player's request if it loses.
   */
  function keepFirst(): void {
    const [own, theirs] = [ownQuestion(), link.getState().incomingRequest]
    if (!own || !theirs || own.id > theirs.id) return
    if (changedFieldsOf(own).some((name) => changedFieldsOf(theirs).includes(name))) answerRequest(false)
  }

  return {
    /**
     * Whether this player has an open request, or has answered one. The two phones' settings may then differ for a
     * moment.
     */
    haveBegun: () => link.getState().outgoingRequest !== undefined || answered.size > 0,
    propose(request: BattleChangeRequest, approved: (verdict: Verdict) => void): void {
      onApproval = approved
      link.setState({ outgoingRequest: request, outgoingDeclined: false })
      say.request(request)
      keepFirst()
    },
    clearOutgoing,
    receive(request: BattleChangeRequest): void {
      if (link.getState().incomingRequest?.id === request.id) return
      const verdict = answered.get(request.id)
      if (!verdict) {
        link.setState({ incomingRequest: request })
        keepFirst()
        return
      }
      // This request was already answered, but the other phone may have missed the answer. Repeat it, and apply an
      // approved phase change again.
      if (verdict.approved) engine.carryOut((battle) => ({ patch: approvedPositionPatch(battle, request) }))
      say.verdict(verdict)
    },
    answerRequest,
    askAgain,
    /** Repeats the last answer about the setup, for a phone that was restarted while it waited. */
    answerAgain(): void {
      if (lastOnSetup) say.verdict(lastOnSetup)
    },
    receiveVerdict(verdict: Verdict): void {
      const { setupAsk: ask, unsentSetup } = store.data.getState().session ?? {}
      if (asRecord(unsentSetup)?.id === verdict.id) {
        engine.carryOut(({ session: { opponentName } }) => ({
          patch: { unsentSetup: undefined, ...(verdict.approved && { agreedList: undefined }) },
          notice: verdict.approved ? undefined : lateDeclined(opponentName),
        }))
        // Send this player's whole state again: the list that the other player was asked about may have been edited
        // since.
        say.state()
        return
      }
      const isAsk = ask?.id === verdict.id
      if (isAsk) store.updateSession({ setupAsk: undefined }, false)
      if (link.getState().outgoingRequest?.id === verdict.id) {
        const approved = onApproval
        onApproval = undefined
        link.setState({ outgoingRequest: undefined, outgoingDeclined: !verdict.approved })
        if (verdict.approved) approved?.(verdict)
        // Now ask about the changes made while the other player was away.
        askAgain()
        return
      }
      if (isAsk) engine.carryOut((battle) => lateApprovalOutcome(battle, ask, verdict, engine.rosterOf))
      // The request is no longer open here, but the other phone may have changed the phase for it. Send our state, so
      // that both phones show the same phase again.
      if (verdict.approved) say.state()
    },
    forget(): void {
      onApproval = undefined
      answered.clear()
      lastOnSetup = undefined
      link.setState({ incomingRequest: undefined, outgoingRequest: undefined, outgoingDeclined: false })
    },
  }
}
