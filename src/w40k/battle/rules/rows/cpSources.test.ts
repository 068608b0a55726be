/*
 * Checks how an army gets command points: those added automatically come from
 * `battleCommandPhaseSources`, those the player has to claim from `rosterTriggeredCp`. The lists
 * are built by test helpers but looked up in the real game data, so a change of that data can make
 * these tests fail. The last test covers leaders that lend weapon keywords.
 */
import { expect, test } from 'vitest'
import { getEditionFactions } from '@/w40k/data/registry'
import type { Roster } from '@/w40k/lists/records'
import { army, battle, myList } from '../../testing'
import { armyFromRoster, buildForce } from '../forces'
import { rosterBuffLeaders } from './buffLeaders'
import { battleCommandPhaseSources, rosterTriggeredCp, sideTeamScan, unitTriggeredCp } from './cpSources'
import { reactiveAbilities } from './gathering'
import { ruleTimes } from './ruleTimes'

/**
 * Spelled differently from the table's "Marneus Calgar" on purpose, so that the tests also cover
 * the normalising of names.
 */
const calgar = { name: 'marneus-Calgar' }

test('a Warlord ability gives command points automatically if its unit is marked as Warlord; they have to be claimed if no unit is', () => {
  const sources = (...units: Parameters<typeof myList>[1]) =>
    battleCommandPhaseSources(battle(), myList('space-marines', units)).me.map(({ uid }) => uid)
  // Of two units with the same name, only the marked one, which is second in the list, gives
  // points.
  expect(sources(calgar, { ...calgar, warlord: true })).toEqual(['u2'])
  expect(sources(calgar)).toEqual([])
  expect(rosterTriggeredCp(myList('space-marines', [calgar]))).toMatchObject([
    { ability: 'Transhuman Strategist' },
  ])
  // Another unit is the Warlord here, so Calgar's ability can't be claimed either.
  expect(rosterTriggeredCp(myList('space-marines', [calgar, { name: 'x', warlord: true }]))).toEqual([])
})

test('an ability gives a unit command points only if the unit’s datasheet has it, and wargear that gives points is named', () => {
  const warlord = { warlord: true }
  const azrael = myList('dark-angels', [{ name: 'Azrael', ...warlord }])
  const librarian = myList('dark-angels', [{ name: 'Librarian', ...warlord }])
  const paid = (roster: Roster) =>
    battleCommandPhaseSources(battle(), roster).me.map(({ ability }) => ability)
  // Being the Warlord isn't enough: the Librarian lacks the ability and gives nothing.
  expect([paid(azrael), paid(librarian)]).toEqual([['Transhuman Strategist'], []])
  expect(rosterTriggeredCp(myList('imperial-agents', [{ name: 'Spectrus Kill Team' }]))).toMatchObject([
    { ability: 'Infiltrator Comms Array', battlegear: 'Infiltrator Comms Array' },
  ])
})

test('allies give command points through their own faction’s abilities and the list’s Enhancements, and are listed last', () => {
  // The allied Lictor comes first in the list, so the expected order below shows that allies are
  // moved to the end. Its ability is found under tyranids, but its Enhancement under necrons.
  const units = [
    { name: 'Lictor', alliedFactionId: 'tyranids', enhancementName: 'Autodivinator' },
    { name: 'Cryptek', enhancementName: 'Autodivinator', upgradeName: 'Quantum Abacus' },
  ]
  const claims = rosterTriggeredCp(myList('necrons', units))
  expect(claims.map(({ unit, ability }) => `${unit}: ${ability}`)).toEqual([
    'Cryptek: Autodivinator',
    'Cryptek: Quantum Abacus',
    'Lictor: Feeder Tendrils',
    'Lictor: Autodivinator',
  ])
  // The same unit gives points in the 11th edition, but the table for the 10th is empty.
  expect(unitTriggeredCp('10e', 'tyranids', 'Lictor')).toEqual([])
})

test('command points from using a Stratagem can be claimed in the phase in which it is used', () => {
  const force = buildForce(armyFromRoster(myList('imperial-agents', [{ name: 'Inquisitor' }])))!
  // Other reactive abilities of the force are filtered out, since only the claims for command
  // points matter here.
  const claims = reactiveAbilities(force, 'shooting').filter(({ source }) => source === 'cp-ability')
  expect(claims.map(({ name }) => name)).toEqual(['Power of the Rosette'])
})

test('the phase in which command points can be claimed is always known, from the table or from the rule’s text', () => {
  // Puts every unit of a faction into one list and keeps the claims that have neither `windows`
  // nor a time in their text. Comparing with an empty array makes a failure show the entries
  // concerned.
  const silent = getEditionFactions('11e').flatMap(({ id, units }) =>
    rosterTriggeredCp(
      myList(
        id,
        units.map(({ name }) => ({ name, warlord: true })),
      ),
    ).filter(({ text, windows }) => !windows && !ruleTimes(text).length),
  )
  expect(silent).toEqual([])
})

test('a doubles team has one Warlord: the chosen one, or else the first that is marked', () => {
  const mine = myList('space-marines', [{ ...calgar, warlord: true }])
  const myPartnerArmy = army('space-marines', [{ ...calgar, uid: 'p1', warlord: true }])
  const team = battle({ doubles: true, myPartnerArmy })
  const partner = { uid: 'p1', list: 'space-marines-list' }
  // Both armies have a marked unit; the player's own army is searched before the partner's.
  expect(sideTeamScan(team, 'me', mine)).toEqual({ warlord: { uid: 'u1', list: 'mine' } })
  const chosen = { ...team, teamWarlord: { me: partner } }
  expect(battleCommandPhaseSources(chosen, mine).me).toMatchObject([partner])
  // A chosen Warlord that is in neither army is ignored, and the first marked unit counts again.
  expect(sideTeamScan({ ...team, teamWarlord: { me: { uid: 'gone' } } }, 'me', mine)?.warlord?.uid).toBe('u1')
})

test('a leader that gives its unit a weapon keyword, such as Lethal Hits, is recognised by its name, in upper or lower case', () => {
  const [leader] = rosterBuffLeaders(
    myList('dark-angels', [{ name: 'nobody' }, { name: 'DEATHWING STRIKEMASTER' }]),
  )
  // The unit named "nobody" has no datasheet and is left out, so the first result is the second
  // unit, `u2`.
  expect(leader).toMatchObject({ uid: 'u2', keywords: ['Lethal Hits'] })
})
