import { withFields } from '@/basics/fields'
import type { HH3Roster } from '../lists/records'
import { partnersIn } from './doubles'
import {
  type BothSides,
  type HH3BattleSession,
  type HH3NewBattleRecord,
  type HH3Side,
  otherSide,
} from './records'
import { endedEarly } from './turns'

/** Whether a battle was played to its end, and whether Sudden Death ended it. */
export function endingOf({ mission, turn }: Pick<HH3BattleSession, 'mission' | 'turn'>) {
  const suddenDeath = mission.suddenDeath !== null
  return { completed: !suddenDeath && !endedEarly(turn), suddenDeath }
}

/** A battle as the log keeps it, from the view of the player on `mySide`. `date` is the day on which it was played. */
export function battleRecordOf(
  session: HH3BattleSession,
  forces: BothSides<HH3Roster>,
  mySide: HH3Side,
  date: string,
  clock?: HH3NewBattleRecord['clock'],
): HH3NewBattleRecord {
  const { pointsLimit, mission, turn } = session
  const [mine, theirs] = [forces[mySide], forces[otherSide(mySide)]]
  const [one, two] = forces
  return withFields<HH3NewBattleRecord>({
    date,
    pointsLimit,
    missionId: mission.missionId,
    vp: mission.vp,
    mySide,
    myForceName: mine.name,
    theirForceName: theirs.name,
    myLegion: mine.legion,
    theirLegion: theirs.legion,
    myAllegiance: mine.allegiance,
    theirAllegiance: theirs.allegiance,
    partners: one.partners || two.partners ? [partnersIn(one), partnersIn(two)] : undefined,
    ...endingOf(session),
    firstTurn: turn.firstSide === mySide ? 'me' : 'them',
    clock,
  })
}
