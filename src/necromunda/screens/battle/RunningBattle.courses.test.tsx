// @vitest-environment happy-dom
import { vi } from 'vitest'
import { playBattlesOnPage } from '@/battle/testing/page'
import { startBattle } from '../../battle/startBattle'
import { gangs } from '../../lists/gangs'
import { testFighter, testGang } from '../../testing'
import { RunningBattle } from './RunningBattle'

/**
 * Dealt out two per fighter below: Ada gets the first two, Bea the next two and Cleo the last two.
 */
const SKILLS = ['inspiring', 'sprint', 'overwatch', 'medicate', 'nerves-of-steel', 'juggernaut']

playBattlesOnPage(async (chance) => {
  gangs.follow('anon', null)
  // Moves the fake clock on by 100 ms, so that timers due by then have run before the store is
  // read.
  await vi.advanceTimersByTimeAsync(100)
  for (const { id } of gangs.view().items) gangs.remove(id)
  const fighters = ['Ada', 'Bea', 'Cleo'].map((name, at) =>
    testFighter(name, {
      profile: { ...testFighter(name).profile, W: 2 },
      weapons: [{ id: 'gun', name: 'Gun', melee: false, ammo: '4+' }],
      skills: SKILLS.slice(at * 2, at * 2 + 2),
    }),
  )
  const gang = testGang('mine', { fighters, tactics: [{ id: 'trap', name: 'Trap' }] })
  gangs.add(gang)
  // Cleo is left out of the starting crew, so the gang has one fighter who isn't in the battle
  // yet. Where chance.oneIn(4) gives false, the spread adds nothing and tracking stays unset.
  gangs.setBattle(
    startBattle(gang, {
      id: 'battle',
      startedAt: new Date().toISOString(),
      crew: ['Ada', 'Bea'],
      opponent: 'Ann',
      theirCrew: 2,
      tactics: gang.tactics,
      ...(chance.oneIn(4) && { tracking: 'manual' }),
    }),
  )
  return <RunningBattle gangId={gang.id} />
})
