import type { Side } from '@/battle/sides'
import { type Phrase, phrase, sayEnglish } from '@/i18n/phrase'
import { primaryMissionFor } from '@/w40k/data/primaryMissions'
import { applyTwistToMissions } from '@/w40k/data/twists'
import type { Roster } from '@/w40k/lists/records'
import type { UnitMark } from '@/w40k/lists/unitMarks'
import type { BattleSession, SessionPatch } from '../records'
import { ticksAfterMissionChange } from '../rules/cards/primaryWindows'
import { dealAfterSwitchToAppDeck } from '../rules/cards/secondaryDeck'
import { isPatrolGame } from '../rules/formats/gameTypes'
import { type NewLedgerEntry, pushCp } from '../rules/ledger'
import { carryMarks, sameArmyList } from '../rules/marks'
import { highWaterOf } from '../rules/positions'
import { applySessionPatch } from '../rules/sessionPatch'
import { type Battle, type BattleChange, isLinked } from './battle'
import { pickOrderPatch } from './choices'
import { destroyedRows, unitInstancesOf } from './losses'
import { correctFirstTurn } from './opening'

// Corrects the setup of a running battle. What has been played stays.

export interface SetupChange {
  patch: SessionPatch
  /** The player's own list after the change, if the device has it. */
  list?: Roster
  firstTurn?: Side
}

/** Whether the first turn is still being played, so that a new turn order can be applied if both players want it. */
export const turnOrderFollowable = (session: BattleSession): boolean =>
  [session, highWaterOf(session)].every(
    ({ round, activeTurn }) => round === 1 && activeTurn === session.firstTurn,
  )

/** Whether the battle is in its first Command phase and has never been further. */
export const turnOrderEditable = (session: BattleSession): boolean =>
  turnOrderFollowable(session) && session.phase === 'command' && highWaterOf(session).phase === 'command'

const changedArmies = (before: Battle, after: Battle, side: Side): [first: boolean, partner: boolean] => {
  const [old, now] = [before.session, after.session]
  return side === 'me'
    ? [
        before.roster !== undefined && before.roster.id !== after.roster?.id,
        !sameArmyList(old.myPartnerArmy, now.myPartnerArmy),
      ]
    : [
        !sameArmyList(old.opponentArmy, now.opponentArmy),
        !sameArmyList(old.opponentPartnerArmy, now.opponentPartnerArmy),
      ]
}

/** A side's marks after its armies have changed: units that were destroyed stay destroyed in the new list. */
function marksAfter(before: Battle, after: Battle, side: Side): UnitMark[] {
  const [first, partner] = changedArmies(before, after, side)
  const armyOf = (battle: Battle, army: 0 | 1) =>
    unitInstancesOf(battle, side).filter((unit) => unit.army === army)
  let marks = before.session.deadCpUnits?.[side] ?? []
  if (first)
    marks = carryMarks(marks, { from: armyOf(before, 0), to: armyOf(after, 0), other: armyOf(before, 1) })
  if (partner)
    marks = carryMarks(marks, { from: armyOf(before, 1), to: armyOf(after, 1), other: armyOf(after, 0) })
  return marks
}

/**
 * Carries the marks of destroyed units over to the changed armies. Updates the log too, which tells after the battle
 * which units were destroyed.
 */
function marksCarried(before: Battle, after: Battle): SessionPatch {
  const { session } = before
  const marks = { me: marksAfter(before, after, 'me'), opponent: marksAfter(before, after, 'opponent') }
  const rows = (['me', 'opponent'] as const).flatMap((side) =>
    destroyedRows(before, side, marks[side], after),
  )
  return {
    deadCpUnits: marks,
    ...(rows.length && { destroyedLog: [...(session.destroyedLog ?? []), ...rows] }),
  }
}

/** The missions that follow from both sides' dispositions and the twist. */
export function missionsPatch(session: BattleSession, shared = session.primaryMission): SessionPatch {
  const { myDisposition, opponentDisposition, twist } = session
  const { myMission, oppMission } = applyTwistToMissions(
    twist,
    shared,
    primaryMissionFor(myDisposition, opponentDisposition) ?? '',
    primaryMissionFor(opponentDisposition, myDisposition) ?? '',
  )
  return { primaryMission: myMission, opponentPrimaryMission: oppMission }
}

/** Recalculates the missions: the other player may have changed their disposition since the request. */
function withMissions(session: BattleSession, patch: SessionPatch): SessionPatch {
  const changed = applySessionPatch(session, patch)
  const isOfMissions = 'myDisposition' in patch || 'opponentDisposition' in patch || 'twist' in patch
  // A Combat Patrol game has missions of its own, so don't recalculate them.
  if (!isOfMissions || isPatrolGame(changed)) return patch
  const missions = missionsPatch(changed)
  return missions.primaryMission ? { ...patch, ...missions } : patch
}

type Note = Pick<NewLedgerEntry, 'side' | 'reason' | 'said'>

export const SETUP_CHANGED: Phrase = phrase('Battle setup changed mid-game')
const OWN_NOTE: Note = { side: 'me', reason: sayEnglish(SETUP_CHANGED), said: SETUP_CHANGED }

/** `firstTurn`: who has the first turn from now on. `note`: the ledger's note of who changed what. */
export function setupPatch(
  battle: Battle,
  { patch: asked, list, firstTurn }: SetupChange,
  note = OWN_NOTE,
): SessionPatch {
  const { session } = battle
  const patch = withMissions(session, asked)
  const cpLog = pushCp(session.cpLog, { ...note, delta: 0, kind: 'change', round: session.round })
  const changed = { ...battle, roster: list, session: applySessionPatch(session, { ...patch, cpLog }) }
  const whole: SessionPatch = {
    ...patch,
    cpLog,
    ticks: ticksAfterMissionChange(changed.session, session),
    ...dealAfterSwitchToAppDeck(session, changed.session),
    ...(session.deadCpUnits && marksCarried(battle, changed)),
    ...(patch.rosterId !== undefined && pickOrderPatch(changed)),
  }
  if (!firstTurn || firstTurn === session.firstTurn) return whole
  const corrected = { ...changed, session: applySessionPatch(session, whole) }
  return { ...whole, ...correctFirstTurn(corrected, firstTurn, cpLog) }
}

function changeSetup(battle: Battle, change: SetupChange): BattleChange {
  const mayTurn = !isLinked(battle.session) && turnOrderEditable(battle.session)
  return setupPatch(battle, mayTurn ? change : { ...change, firstTurn: undefined })
}

export const setupOperations = { changeSetup }
