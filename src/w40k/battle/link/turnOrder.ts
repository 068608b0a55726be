import { flip } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import type { Roster } from '@/w40k/lists/records'
import type { Battle } from '../engine/battle'
import type { Verdict } from '../engine/link'
import { correctFirstTurn } from '../engine/opening'
import { type LinkOutcome, setupOutcome } from '../engine/proposals'
import { turnOrderFollowable } from '../engine/setupChange'
import type { PendingSetupChange, SessionPatch } from '../records'
import type { LiveState } from './messages'
import { setupChangeNotice } from './setupLines'

// Applies setup changes that the other player has approved, if the answer came late or got lost.

const nameOf = ({ session }: Battle) => session.opponentName || tr('Your opponent')

const appliedNotice = (battle: Battle): LinkOutcome['notice'] => ({
  title: tr('Setup change applied'),
  message: tr(
    '{v} approved your change to who takes the first turn, so it has been applied on both devices.',
    { v: nameOf(battle) },
  ),
})

const tooLateNotice = (battle: Battle): LinkOutcome['notice'] => ({
  title: tr('Turn order not changed'),
  message: tr(
    '{who} approved your change to who takes the first turn only after your first turn was over, so it could not be applied here, and the two devices now disagree about who went first. Ask {v} to change it back on their Battle Setup, then approve it.',
    { who: nameOf(battle), v: battle.session.opponentName || tr('your opponent') },
  ),
})

/**
 * Changes who goes first, as this player asked, once the other phone has done so. `isWaiting`: the request is still
 * open.
 */
export function followTurnOrder(battle: Battle, { firstTurn }: LiveState, isWaiting: boolean): LinkOutcome {
  const { session } = battle
  const asked = session.setupAsk?.firstTurn
  if (!asked || !firstTurn || flip(firstTurn) !== asked || session.firstTurn === asked) return {}
  if (!turnOrderFollowable(session)) return { patch: { setupAsk: undefined }, notice: tooLateNotice(battle) }
  return { patch: correctFirstTurn(battle, asked), notice: isWaiting ? undefined : appliedNotice(battle) }
}

/**
 * Applies a setup change that was approved after this phone had stopped waiting. The other phone has already applied
 * it.
 */
export function lateApprovalOutcome(
  battle: Battle,
  { firstTurn, fields }: PendingSetupChange,
  verdict: Verdict,
  rosterOf: (id: string | undefined) => Roster | undefined,
): LinkOutcome {
  if (!verdict.approved) return {}
  const { session } = battle
  const patch: SessionPatch = Object.fromEntries(fields.map(([name, value]) => [name, value ?? undefined]))
  const list = rosterOf(patch.rosterId ?? session.rosterId)
  const { patch: changed, notice } = setupOutcome(battle, { patch, list, firstTurn }, verdict)
  const isAgreed = firstTurn && verdict.firstTurn === firstTurn && session.firstTurn !== firstTurn
  if (!isAgreed) return { patch: changed, notice: notice ?? setupChangeNotice(battle, patch) }
  return {
    patch: changed,
    notice: turnOrderFollowable(session) ? appliedNotice(battle) : tooLateNotice(battle),
  }
}
