import type { StoreApi } from 'zustand/vanilla'
import type { RunningEngine } from '../engine/engine'
import type { BattleChangeRequest, BattleLink, Verdict } from '../engine/link'
import type { BattleStore } from '../store/battleStore'
import { requestOutcome, verdictOn } from './answers'
import { lateVerdict } from './turnOrder'

/** Tells the other phone. */
interface Say {
  request(request: BattleChangeRequest): void
  verdict(verdict: Verdict): void
  /** This phone's whole side. */
  state(): void
}

/** What the two players ask of each other. Each has one open question at most. */
export function createQuestions(
  link: StoreApi<BattleLink>,
  store: BattleStore,
  engine: RunningEngine,
  say: Say,
) {
  let onApproval: ((verdict: Verdict) => void) | undefined
  const answered = new Set<string>()

  return {
    propose(request: BattleChangeRequest, approved: (verdict: Verdict) => void): void {
      onApproval = approved
      link.setState({ outgoingRequest: request, outgoingDeclined: false })
      say.request(request)
    },
    clearOutgoing(): void {
      onApproval = undefined
      link.setState({ outgoingRequest: undefined, outgoingDeclined: false })
    },
    receive(request: BattleChangeRequest): void {
      // A message can come twice; what was answered stays answered.
      if (!answered.has(request.id)) link.setState({ incomingRequest: request })
    },
    answerRequest(approved: boolean): void {
      const { incomingRequest: request } = link.getState()
      if (!request) return
      answered.add(request.id)
      link.setState({ incomingRequest: undefined })
      engine.carryOut((battle) => {
        const verdict = verdictOn(battle, request, approved)
        // Too late to let the other side begin: this phone's state tells theirs why.
        if (approved && request.setup?.firstTurn && !verdict.firstTurn) say.state()
        say.verdict(verdict)
        return approved ? requestOutcome(battle, request) : {}
      })
    },
    receiveVerdict(verdict: Verdict): void {
      const ask = store.data.getState().session?.turnOrderAsk
      const isAsk = ask?.id === verdict.id
      if (isAsk) store.updateSession({ turnOrderAsk: undefined })
      if (link.getState().outgoingRequest?.id === verdict.id) {
        const approved = onApproval
        onApproval = undefined
        link.setState({ outgoingRequest: undefined, outgoingDeclined: !verdict.approved })
        if (verdict.approved) approved?.(verdict)
        return
      }
      if (isAsk)
        engine.carryOut((battle) =>
          lateVerdict(battle, ask, verdict, engine.rosterOf(ask.local.rosterId ?? battle.session.rosterId)),
        )
      // The question was taken back, and they have gone back alone: this brings them here again.
      if (verdict.approved) say.state()
    },
    forget(): void {
      onApproval = undefined
      answered.clear()
      link.setState({ incomingRequest: undefined, outgoingRequest: undefined, outgoingDeclined: false })
    },
  }
}
