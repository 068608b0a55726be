import { flip } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import type { Roster } from '@/w40k/lists/records'
import type { Battle } from '../engine/battle'
import type { Verdict } from '../engine/link'
import { correctFirstTurn } from '../engine/opening'
import { type Outcome, setupOutcome } from '../engine/proposals'
import { turnOrderFollowable } from '../engine/setupChange'
import type { TurnOrderAsk } from '../records'
import type { LiveState } from './messages'

/** This player asked that the other side begins, and the answer comes late or not at all. */

const nameOf = ({ session }: Battle) => session.opponentName || tr('Your opponent')

const appliedNotice = (battle: Battle): Outcome['notice'] => ({
  title: tr('Setup change applied'),
  message: tr(
    '{v} approved your change to who takes the first turn, so it has been applied on both devices.',
    { v: nameOf(battle) },
  ),
})

const tooLateNotice = (battle: Battle): Outcome['notice'] => ({
  title: tr('Turn order not changed'),
  message: tr(
    '{who} approved your change to who takes the first turn only after your first turn was over, so it could not be applied here, and the two devices now disagree about who went first. Ask {v} to change it back on their Battle Setup, then approve it.',
    { who: nameOf(battle), v: battle.session.opponentName || tr('your opponent') },
  ),
})

/** The other phone's state shows that its player has agreed. `isWaiting`: the question is still on the screen. */
export function followTurnOrder(battle: Battle, { firstTurn }: LiveState, isWaiting: boolean): Outcome {
  const { session } = battle
  const asked = session.turnOrderAsk?.firstTurn
  if (!asked || !firstTurn || flip(firstTurn) !== asked || session.firstTurn === asked) return {}
  if (!turnOrderFollowable(session))
    return { patch: { turnOrderAsk: undefined }, notice: tooLateNotice(battle) }
  return { patch: correctFirstTurn(battle, asked), notice: isWaiting ? undefined : appliedNotice(battle) }
}

/** The answer to a question that was taken back, or that the app has forgotten over a restart. */
export function lateVerdict(battle: Battle, ask: TurnOrderAsk, verdict: Verdict, list?: Roster): Outcome {
  const { firstTurn, local: patch } = ask
  if (!verdict.approved || verdict.firstTurn !== firstTurn) return {}
  const isNews = battle.session.firstTurn !== firstTurn
  if (turnOrderFollowable(battle.session)) {
    const { patch: changed } = setupOutcome(battle, { patch, list, firstTurn }, verdict)
    return { patch: changed, notice: isNews ? appliedNotice(battle) : undefined }
  }
  return isNews ? { notice: tooLateNotice(battle) } : {}
}
