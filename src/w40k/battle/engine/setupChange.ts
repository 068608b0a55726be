import { phrase, sayEnglish } from '@/i18n/phrase'
import type { Roster } from '@/w40k/lists/records'
import type { UnitMark } from '@/w40k/lists/unitMarks'
import type { BattleSession, SessionPatch, Side } from '../records'
import { pushCp } from '../rules/ledger'
import { carryMarks, sameArmyList } from '../rules/marks'
import { flip, highWaterOf } from '../rules/positions'
import { applySessionPatch } from '../rules/sessionPatch'
import type { Battle, Change } from './battle'
import { instancesOf } from './losses'
import { correctFirstTurn } from './opening'

/** The setup of a running battle is corrected. What has been played stays. */

export interface SetupChange {
  patch: SessionPatch
  /** The player's own list after the change. */
  list: Roster
  firstTurn?: Side
}

/** The battle stands in its first Command phase and has never been further. */
export function turnOrderEditable(session: BattleSession): boolean {
  const isOpening = ({ round, activeTurn, phase }: Pick<BattleSession, 'round' | 'activeTurn' | 'phase'>) =>
    round === 1 && activeTurn === session.firstTurn && phase === 'command'
  return isOpening(session) && isOpening(highWaterOf(session))
}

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

/** Units that were destroyed stay so in the list that takes the place of theirs. */
function marksAfter(before: Battle, after: Battle, side: Side): UnitMark[] {
  const [first, partner] = changedArmies(before, after, side)
  const armyOf = (battle: Battle, army: 0 | 1) =>
    instancesOf(battle, side).filter((unit) => unit.army === army)
  let marks = before.session.deadCpUnits?.[side] ?? []
  if (first)
    marks = carryMarks(marks, { from: armyOf(before, 0), to: armyOf(after, 0), other: armyOf(before, 1) })
  if (partner)
    marks = carryMarks(marks, { from: armyOf(before, 1), to: armyOf(after, 1), other: armyOf(after, 0) })
  return marks
}

function changeSetup(battle: Battle, { patch, list, firstTurn }: SetupChange): Change {
  const { session } = battle
  const said = phrase('Battle setup changed mid-game')
  const cpLog = pushCp(session.cpLog, {
    side: 'me',
    delta: 0,
    reason: sayEnglish(said),
    kind: 'change',
    round: session.round,
    said,
  })
  const changed = { ...battle, roster: list, session: applySessionPatch(session, { ...patch, cpLog }) }
  const hasMarks = session.deadCpUnits !== undefined
  const whole: SessionPatch = {
    ...patch,
    cpLog,
    ...(hasMarks && {
      deadCpUnits: {
        me: marksAfter(battle, changed, 'me'),
        opponent: marksAfter(battle, changed, 'opponent'),
      },
    }),
  }
  if (firstTurn !== flip(session.firstTurn) || !turnOrderEditable(session)) return whole
  const corrected = { ...changed, session: applySessionPatch(session, whole) }
  return { ...whole, ...correctFirstTurn(corrected, firstTurn, cpLog) }
}

export const setupOperations = { changeSetup }
