/*
 * Checks who earns command points on a side and how: paid automatically or offered as a claim, for
 * allies, and for a pair of players with one Warlord between them. Units without a uid are known
 * by their position, so "u2" is the second in the list.
 */
import { expect, test } from 'vitest'
import { army, battle, myList } from '../testing'
import { rosterBuffLeaders } from './buffLeaders'
import { battleCommandPhaseSources, rosterTriggeredCp, sideTeamScan, unitTriggeredCp } from './cpSources'

/**
 * Written without capitals and hyphen, so it matches "Shield-Captain" only if names are folded.
 */
const captain = { name: 'shield captain' }

test("a Warlord's ability pays for the Warlord alone, and is claimed where nobody is marked", () => {
  const sources = (...units: Parameters<typeof myList>[1]) =>
    battleCommandPhaseSources(battle(), myList('adeptus-custodes', units)).me.map(({ uid }) => uid)
  expect(sources(captain, { ...captain, warlord: true })).toEqual(['u2'])
  // Nobody is marked, so nothing is paid, and the next check expects a claim in its place.
  expect(sources(captain)).toEqual([])
  expect(rosterTriggeredCp(myList('adeptus-custodes', [captain]))).toMatchObject([
    { ability: 'Aquila Commander' },
  ])
  // Another unit is the Warlord, so the captain can't be, and even the claim disappears.
  expect(rosterTriggeredCp(myList('adeptus-custodes', [captain, { name: 'x', warlord: true }]))).toEqual([])
})

test('allies are looked up with their own faction, and come last', () => {
  const units = [
    { name: 'Lictor', alliedFactionId: 'tyranids' },
    { name: 'Cryptek', enhancementName: 'Autodivinator', upgradeName: 'Quantum Abacus' },
  ]
  const claims = rosterTriggeredCp(myList('necrons', units))
  // The Lictor stands first in the army but comes last here.
  expect(claims.map(({ unit, ability }) => `${unit}: ${ability}`)).toEqual([
    'Cryptek: Autodivinator',
    'Cryptek: Quantum Abacus',
    'Lictor: Feeder Tendrils',
  ])
  // The table has no entry for this edition.
  expect(unitTriggeredCp('10e', 'tyranids', 'Lictor')).toEqual([])
})

test('a pair has one Warlord: the chosen one, else the first that is marked', () => {
  const mine = myList('adeptus-custodes', [{ ...captain, warlord: true }])
  const myPartnerArmy = army('adeptus-custodes', [{ ...captain, uid: 'p1', warlord: true }])
  const team = battle({ doubles: true, myPartnerArmy })
  const partner = { uid: 'p1', list: 'adeptus-custodes-list' }
  // Both armies mark a Warlord; without a choice, the player's own list comes first.
  expect(sideTeamScan(team, 'me', mine)).toEqual({ warlord: { uid: 'u1', list: 'mine' } })
  const chosen = { ...team, teamWarlord: { me: partner } }
  expect(battleCommandPhaseSources(chosen, mine).me).toMatchObject([partner])
  // The chosen unit is in neither list, so the first marked one counts again.
  expect(sideTeamScan({ ...team, teamWarlord: { me: { uid: 'gone' } } }, 'me', mine)?.warlord?.uid).toBe('u1')
})

test('a leader that lends keywords to weapons is found by its name', () => {
  const [leader] = rosterBuffLeaders(myList('space-marines', [{ name: 'nobody' }, { name: 'LIEUTENANT' }]))
  expect(leader).toMatchObject({ uid: 'u2', grants: '[LETHAL HITS]' })
})
