import { withFields } from '@/basics/fields'
import { type BattleClock, clockTotals } from '@/battle/clock'
import type { HH3Roster } from '../lists/records'
import { type BothSides, type HH3BattleSession, type HH3NewRecord, type HH3Side, otherSide } from './records'

/** What the log keeps of a battle, as the player of one side saw it. `date` is the day on which it was played. */
export function recordOf(
  session: HH3BattleSession,
  forces: BothSides<HH3Roster>,
  mySide: HH3Side,
  date: string,
  clock: BattleClock | null,
): HH3NewRecord {
  const { id, pointsLimit, mission, turn } = session
  const [mine, theirs] = [forces[mySide], forces[otherSide(mySide)]]
  const suddenDeath = mission.suddenDeath !== null
  return withFields<HH3NewRecord>({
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
    completed: !suddenDeath,
    suddenDeath,
    firstTurn: turn.firstSide === mySide ? 'me' : 'them',
    clock: clockTotals(clock, id, Date.now()),
  })
}
