import { exhaustiveRecord } from '@/basics/fields'
import { genId } from '@/basics/ids'
import { type Phrase, phrase, say } from '@/i18n/phrase'
import { tr } from '@/i18n/tr'
import type { PhaseId } from '@/w40k/data/phases'
import { setupChangeLines } from '../link/setupLines'
import { setupToWire } from '../link/setupWire'
import type { BattlePosition, BattleSession, PendingSetupChange, SessionPatch } from '../records'
import { battlePositionOf } from '../rules/positions'
import { positionPhrase } from '../rules/rows/phaseTexts'
import type { Battle } from './battle'
import type { BattleChangeRequest, Verdict } from './link'
import {
  SETUP_CHANGED,
  type SetupChange,
  setupPatch,
  turnOrderEditable,
  turnOrderFollowable,
} from './setupChange'
import { moveTo, phaseChangeNote, phaseChangeTo } from './turns'

/** The result of a message or an answer: a change of the battle, and a notice for the player. */
export interface LinkOutcome {
  patch?: SessionPatch
  notice?: { title: string; message: string }
}

/** A change that concerns both phones of a linked battle. If the other phone is connected, its player has to agree. */
export interface ChangeProposal {
  request: BattleChangeRequest
  /** What this player wants to change, saved with the battle until the other player answers. */
  ask?: PendingSetupChange
  /** The request to send once the other phone is back, if it is away now. */
  late?: BattleChangeRequest
  /**
   * Returns the change to make on this phone. `verdict` is the other player's approval, missing if their phone wasn't
   * connected.
   */
  outcome(battle: Battle, verdict?: Verdict): LinkOutcome
}

type Said = NonNullable<BattleChangeRequest['said']>

/** The name by which the other phone knows this player. */
const nameFor = ({ myName, rosterName }: BattleSession) => myName || rosterName

const requestOf = (
  session: BattleSession,
  said: Said,
  { kind, position, setup }: Pick<BattleChangeRequest, 'kind' | 'position' | 'setup'>,
): BattleChangeRequest =>
  exhaustiveRecord<BattleChangeRequest>({
    id: `rq-${genId()}`,
    from: nameFor(session) ?? '',
    title: say(said.title),
    lines: said.lines.map(say),
    said,
    kind,
    position,
    setup,
  })

/** Names a position so that both players understand it: "Ana's turn", not "your turn". */
function placeFor(session: BattleSession, position: BattlePosition): Phrase {
  const isMine = position.activeTurn === 'me'
  return positionPhrase(position, false, isMine ? nameFor(session) : session.opponentName)
}

function phaseProposal(battle: Battle, phase: PhaseId): ChangeProposal | undefined {
  const { session } = battle
  const move = phaseChangeTo(battle, phase)
  if (!move) return undefined
  const target = placeFor(session, move.target)
  const said: Said = {
    title: move.isBack
      ? phrase('Go back to {target}', { target })
      : phrase('Move on to {target}', { target }),
    lines: [
      phrase('The game is at {here} now.', { here: placeFor(session, battlePositionOf(session)) }),
      phrase('Nothing already scored is undone: the rounds you have played stay complete.'),
    ],
  }
  return {
    request: requestOf(session, said, { kind: 'rewind', position: move.target }),
    outcome: (now) => ({ patch: moveTo(now, move.target, phaseChangeNote(move.isBack, target)) }),
  }
}

/** Merges the request with an earlier one that the other phone has missed, so that its player is asked only once. */
function withMissed({ unsentSetup }: BattleSession, later: BattleChangeRequest): BattleChangeRequest {
  if (!unsentSetup) return later
  const earlier = unsentSetup as BattleChangeRequest
  const [was, is] = [earlier.setup ?? {}, later.setup ?? {}]
  const mine = { ...was.mine, ...is.mine }
  // Name the list that the earlier request would have replaced: the other phone missed that request, and still has that
  // list.
  const replaces = was.mine?.replaces ?? is.mine?.replaces
  return {
    ...later,
    lines: [...earlier.lines, ...later.lines],
    said: earlier.said &&
      later.said && { title: later.said.title, lines: [...earlier.said.lines, ...later.said.lines] },
    setup: {
      ...is,
      mine: replaces ? { ...mine, replaces } : mine,
      shared: { ...was.shared, ...is.shared },
    },
  }
}

// ---- Who begins ----

function whyKept({ session }: Battle, verdict: Verdict | undefined): string {
  if (!verdict)
    return tr(
      'Who goes first can only be corrected while your opponent is connected. Your other changes were applied.',
    )
  return turnOrderEditable(session)
    ? tr(
        "Your opponent's app did not apply the first turn change, so both devices keep the turn order the battle began with. Update both apps and apply it again.",
      )
    : tr(
        'Your opponent had already moved on from the first Command phase, so both devices keep the turn order the battle began with. Your other changes were applied.',
      )
}

/**
 * If the player switches lists without the other player's agreement, `agreedList` keeps the id of the last list that
 * both agreed on.
 */
const withAgreement = (
  { patch, ...change }: SetupChange,
  { agreedList, rosterId }: BattleSession,
  verdict: Verdict | undefined,
): SetupChange => ({
  ...change,
  patch: patch.rosterId
    ? { ...patch, agreedList: verdict ? undefined : (agreedList ?? rosterId ?? '') }
    : patch,
})

/** Applies a setup change. Who goes first changes only if both phones can change it; if not, a notice says why. */
export function setupOutcome(battle: Battle, asked: SetupChange, verdict?: Verdict): LinkOutcome {
  const change = withAgreement(asked, battle.session, verdict)
  const { firstTurn } = change
  const isAsked = firstTurn !== undefined && firstTurn !== battle.session.firstTurn
  const isGranted = verdict?.firstTurn === firstTurn && turnOrderFollowable(battle.session)
  if (!isAsked || isGranted) return { patch: setupPatch(battle, change) }
  return {
    patch: setupPatch(battle, { ...change, firstTurn: undefined }),
    notice: { title: tr('Turn order not changed'), message: whyKept(battle, verdict) },
  }
}

function setupRequest(battle: Battle, change: SetupChange): BattleChangeRequest {
  const said: Said = { title: SETUP_CHANGED, lines: setupChangeLines(battle, change) }
  return requestOf(battle.session, said, { kind: 'setup', setup: setupToWire(battle, change) })
}

function setupProposal(battle: Battle, change: SetupChange): ChangeProposal {
  const { session } = battle
  const request = setupRequest(battle, change)
  const { firstTurn } = change
  // Leave out a new first turn, which can't be changed without asking the other player.
  const late = firstTurn ? setupRequest(battle, { ...change, firstTurn: undefined }) : request
  // Once the other player agrees, clear the unsent changes: this request includes them.
  const missed = session.unsentSetup !== undefined && { unsentSetup: undefined, agreedList: undefined }
  const patch = { ...change.patch, ...missed }
  return {
    request: withMissed(session, request),
    ...(late.setup && { late: withMissed(session, late) }),
    ask: { id: request.id, firstTurn, fields: Object.entries(patch) },
    outcome: (now, verdict) => setupOutcome(now, verdict ? { ...change, patch } : change, verdict),
  }
}

/** The open request, without the fields that this phone has changed by itself since: a late yes won't undo those. */
export const pendingSetupRequest = (
  { setupAsk }: BattleSession,
  patch: SessionPatch,
): PendingSetupChange | undefined =>
  setupAsk && { ...setupAsk, fields: setupAsk.fields.filter(([name]) => !(name in patch)) }

/** Proposals by the name of the operation that they replace in a linked battle. */
export const CHANGE_PROPOSALS = { goToPhase: phaseProposal, changeSetup: setupProposal }
