// @vitest-environment happy-dom
import { vi } from 'vitest'
import { playBattlesOnPage } from '@/battle/testing/page'
import { startBattle } from '../../battle/startBattle'
import { ktTeamRules } from '../../data/rules'
import { ktTeam } from '../../data/teams'
import { rosters } from '../../lists/rosters'
import { testRoster } from '../../testing'
import { RunningBattle } from './RunningBattle'

/**
 * Each run draws one of these ids, and the team lookup below is asserted to succeed, so an id
 * without team data would break the run.
 */
const TEAMS = [
  'legionaries',
  'kommandos',
  'angels-of-death',
  'battleclade',
  'warpcoven',
  'exodite-dragon-masters',
]

playBattlesOnPage(async (chance) => {
  rosters.follow('anon', null)
  // The clock is driven by hand here, so the store's loading needs this push before its rosters
  // can be read.
  await vi.advanceTimersByTimeAsync(100)
  // Clears what an earlier run may have left, so the new roster is the only one.
  for (const { id } of rosters.view().items) rosters.remove(id)
  const team = ktTeam(chance.oneOf(TEAMS))!
  const ops = team.operatives.slice(0, 3).map(({ id }, at) => ({ uid: `op${at}`, opId: id }))
  const roster = testRoster('mine', { teamId: team.id, ops })
  rosters.add(roster)
  // About one battle in four is tracked manually; otherwise the spread of false adds no field.
  rosters.setBattle(
    startBattle(roster, team, {
      id: 'battle',
      startedAt: new Date().toISOString(),
      opponent: 'Ann',
      enemyStart: 2,
      rules: ktTeamRules(team.id),
      ...(chance.oneIn(4) && { tracking: 'manual' }),
    }),
  )
  return <RunningBattle rosterName="Mine" />
})
