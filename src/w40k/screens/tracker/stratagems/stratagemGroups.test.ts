/*
 * Checks how a battle's fields become groups of Stratagems: their order, their keys, which ones
 * are read-only and which are left out. Each test goes through `groupsOf`, which makes a session,
 * derives its armies and groups them.
 */
import { expect, test } from 'vitest'
import { army, battle } from '@/w40k/battle/testing'
import { playerNames } from '../names'
import { battleArmiesForStratagems, groupsSpanBothSides, stratagemGroups } from './stratagemGroups'

const orks = { myFactionId: 'orks', myDetachments: ['WAR HORDE'] }
const knights = { ...army('imperial-knights', []), detachments: ['Valourstrike Lance'] }

function groupsOf(fields: Parameters<typeof battle>[0], options = {}) {
  const session = battle({ ...orks, ...fields })
  // Without an own list, the player's edition and detachments come from the session.
  const armies = battleArmiesForStratagems(session, undefined, playerNames(session))
  return stratagemGroups(armies, options)
}

test('each army’s detachments are listed, even if written in capitals, and the core Stratagems come last', () => {
  const theirs = { opponentFactionId: 'imperial-knights', opponentArmy: knights, opponentName: 'Bo' }
  const groups = groupsOf(theirs, { linked: true })
  expect(groups.map(({ key, army, readOnly }) => [key, army?.who, readOnly])).toEqual([
    ['det:me:0:War Horde', 'You', false],
    ['det:opponent:1:Valourstrike Lance', 'Bo', true],
    ['core', undefined, false],
  ])
  // The core group belongs to no side, so with only the player's own detachment there is just one
  // side.
  expect([groupsSpanBothSides(groups), groupsSpanBothSides(groupsOf({}))]).toEqual([true, false])
})

test('the list of Stratagems leaves out armies without game data, and core Stratagems that the game format doesn’t allow', () => {
  const tenth = { ...knights, edition: '10e' as const }
  // Every plain object inherits a `constructor` property, so a careless lookup by this faction id
  // would find something that isn't game data.
  const groups = groupsOf(
    { opponentFactionId: 'imperial-knights', opponentArmy: tenth, myFactionId: 'constructor' },
    { barredCore: ['Explosives'] },
  )
  expect(groups.map(({ key }) => key)).toEqual(['core'])
  const names = groups[0]!.stratagems.map(({ name }) => name)
  expect([names.includes('Explosives'), names.includes('Command Re-roll')]).toEqual([false, true])
  // The first army takes its edition from the session here, and that edition decides which core
  // Stratagems are listed.
  const [old] = groupsOf({ edition: '10e' })
  expect(old!.stratagems.map(({ name }) => name)).toContain('Grenade')
})
