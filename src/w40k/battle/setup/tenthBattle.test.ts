/*
 * Follows a 10th edition battle from setup to play, checking that the edition of the chosen list
 * decides which rules, cards and steps apply. A small edition with two factions is installed when
 * the module loads, and most tests vary one shared `setup` built on it by spreading copies, so
 * that none of them affects another. The checks run through readiness, the proposal, the session
 * that begins, corrections, detachments, Scouts moves and usable rules.
 */
import { expect, test } from 'vitest'
import type { Faction } from '@/w40k/data/records'
import { installEdition } from '@/w40k/data/registry'
import { datasheet } from '@/w40k/data/testing'
import { entry, list } from '@/w40k/lists/testing'
import { rosterToShared } from '@/w40k/sharing/sharedArmy'
import { buildProposal } from '../room/proposals'
import { handCanAdd } from '../rules/cards/secondaryHand'
import { armyFromRoster, buildForce } from '../rules/forces'
import { usableAbilitiesOf, usableStratagemsOf } from '../rules/rows/usableRules'
import { battleFromSetup } from './begin'
import { initialChoices } from './choices'
import { consistentChoices } from './consistentChoices'
import { setupCorrectionOf } from './correction'
import { preBattleMovesByStep } from './moves'
import { opponentDetachmentOffers, toggledOpponentDetachments } from './opponent'
import { beginNeed, stepDone } from './readiness'
import { IDLE_ROOM, playableLists, type Setup } from './setup'
import { stepsFor } from './steps'

/**
 * The cast allows a faction with only the fields given here. Both factions get the same two
 * detachments, so the names work for either side.
 */
const faction = (id: string, more: Partial<Faction> = {}): Faction =>
  ({
    id,
    name: id,
    edition: '10e',
    units: [],
    detachments: [{ name: 'Old Host' }, { name: 'Older Host' }],
    ...more,
  }) as Faction
/**
 * The descriptions matter word for word: the last test expects the phase and turn of each ability
 * to be read from them.
 */
const boyz = datasheet('boyz', {
  name: 'Boyz',
  abilities: [
    { name: 'Shout', description: 'In your Command phase, this unit shouts.' },
    { name: 'Destroyer of Futures', description: 'With the Fire Overwatch Stratagem it hits on 5+.' },
  ],
})
const kommandos = datasheet('kommandos', { abilities: [{ name: 'Scouts 6"', description: '' }] })
installEdition({
  id: '10e',
  label: '',
  source: '',
  factions: [faction('orks', { units: [boyz, kommandos] }), faction('necrons')],
})

const mine = list([entry('a', { unitId: 'boyz', name: 'Boyz' })], {
  edition: '10e',
  detachmentNames: ['Old Host'],
})
/**
 * Complete enough for a battle to begin: both armies have a detachment, and the defender and first
 * turn are settled. A test that expects something to be missing must therefore change it itself.
 */
const setup: Setup = {
  choices: {
    ...initialChoices(null, mine),
    opponentName: 'Ana',
    opponentFactionId: 'necrons',
    opponentDetachments: ['Old Host'],
    firstTurn: 'me',
    defender: 'me',
    // Left over from a list of the 11th edition.
    twist: 'Mirrored World',
    twistMission: 'Sabotage',
  },
  list: mine,
  battle: null,
  room: IDLE_ROOM,
  usual: { tracking: 'automatic', battlePoints: false, manualDraws: false, oppManualDraws: false },
}

test('no battle begins between lists of two editions', () => {
  // The opponent's army has one unit by default, so that it counts as a real list. Passing no
  // units imitates an army entered by hand, which is accepted even when it is marked as 11th
  // edition.
  const needWith = (edition: '10e' | '11e', units = list([entry('a')]).units) => {
    const opponentArmy = rosterToShared(list(units, { edition, detachmentNames: ['Old Host'] }))
    return beginNeed({ ...setup, choices: { ...setup.choices, opponentArmy } })?.label
  }
  // An army entered by hand has no units, and fits the edition of the player's list.
  expect([needWith('11e'), needWith('10e'), needWith('11e', [])]).toEqual([
    'Pick lists of the same edition',
    undefined,
    undefined,
  ])
})

test('a battle of the 10th edition begins without the mission cards of the 11th', () => {
  expect(beginNeed(setup)).toBeUndefined()
  const steps = stepsFor(undefined, false)
  expect(steps.flatMap(({ panels }) => panels)).not.toContain('secondaries')
  // The steps for mission cards are absent from this list, so nothing in them can hold the player
  // back.
  expect(steps.every(({ key }) => stepDone(setup, key))).toBe(true)

  expect(buildProposal(setup)?.summary[0]?.value).toBe('2000 pts · 1v1')
  const session = battleFromSetup(setup, '2026-03-01T10:00:00.000Z')!
  expect(session).toMatchObject({ edition: '10e', primaryMission: '', secondaryEvents: [] })
  expect(session.terrainLayout).toBeUndefined()
  expect(session.opponentArmy).toMatchObject({ edition: '10e', detachments: ['Old Host'] })
  // Describes a hand that its owner may normally change, in the current round and with no linked
  // phone. The refusal below then can't come from any of these.
  const owner = { pastRound: false, owns: true, linked: false }
  expect(handCanAdd(session, 'opponent', owner)).toBe(false)

  // Makes the running battle one of the 11th edition with a different list, so that choosing
  // `mine` has to correct its edition too.
  const battle = { ...session, edition: '11e' as const, rosterId: 'old' }
  expect(setupCorrectionOf({ ...setup, battle })?.patch).toMatchObject({ edition: '10e' })
  const another = { ...mine, id: 'another', edition: '11e' as const }
  // The battle's edition filters the lists only while a battle is running; with null, both can be
  // chosen.
  expect(playableLists([mine, another], session)).toEqual([mine])
  expect(playableLists([mine, another], null)).toHaveLength(2)
})

test('in the 10th edition, the opponent can have only one detachment', () => {
  const { offers } = opponentDetachmentOffers(setup)
  expect(offers.map(({ detachment }) => detachment.name)).toEqual(['Old Host', 'Older Host'])
  // "Old Host" was already chosen, so picking another detachment replaces it instead of adding a
  // second.
  expect(toggledOpponentDetachments(setup, 'Another')).toEqual(['Another'])
  // 'Of the 11th' is left over from a list of the 11th edition.
  const before = { ...setup.choices, opponentDetachments: ['Of the 11th', 'Old Host', 'Older Host'] }
  // The unknown name has to go before the rest is cut to one. Cutting first would keep only "Of
  // the 11th", and nothing would be left after the check.
  expect(consistentChoices({ ...setup, choices: before }).opponentDetachments).toEqual(['Old Host'])
})

test('in the 10th edition, the player who goes first makes all their Scouts moves first', () => {
  const scouts = list([entry('a', { unitId: 'kommandos' }), entry('b', { unitId: 'kommandos' })], {
    edition: '10e',
  })
  const opponentArmy = rosterToShared({ ...scouts, id: 'theirs' })
  const choices = { ...setup.choices, opponentArmy, firstTurn: 'opponent' as const }
  const { afterFirstTurn } = preBattleMovesByStep({ ...setup, list: scouts, choices })
  // Each side has two units with Scouts. The opponent goes first, so both of their moves precede
  // the player's, without alternating.
  expect(afterFirstTurn.map(({ side }) => side)).toEqual(['opponent', 'opponent', 'me', 'me'])
})

test('a battle of the 10th edition offers the stratagems and rules of that edition', () => {
  const force = buildForce(armyFromRoster(mine))!
  const names = usableStratagemsOf(force).map(({ row }) => row.name)
  // The two names tell the editions apart: the first must be offered here and the second must not.
  expect([names.includes('Tank Shock'), names.includes('Crushing Impact')]).toEqual([true, false])
  const rows = usableAbilitiesOf(force).map(({ row }) => `${row.name}: ${row.phase}, ${row.turn}`)
  // One ability can give several rows. The mention of Fire Overwatch places "Destroyer of Futures"
  // in two phases of the opponent's turn, although its text names neither.
  expect(rows).toEqual([
    'Shout: command, your',
    'Destroyer of Futures: movement, opponent',
    'Destroyer of Futures: charge, opponent',
  ])
})
