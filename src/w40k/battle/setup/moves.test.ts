import { expect, test } from 'vitest'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { crusadeCard, entry, list } from '@/w40k/lists/testing'
import { rosterToShared } from '@/w40k/sharing/sharedArmy'
import { battle } from '../testing'
import { armyMoves } from './armyMoves'
import { initialChoices, type SetupChoices } from './choices'
import {
  hasPreBattleMovesLeft,
  type PreBattleMovesByStep,
  preBattleMoves,
  preBattleMovesByStep,
  withMoveTicked,
} from './moves'
import { IDLE_ROOM, type Setup } from './setup'

const marines = (units: RosterUnit[], more: Partial<Roster> = {}) =>
  list(units, { id: 'mine', factionId: 'space-marines', factionName: 'Space Marines', ...more })
/** An army list in which each unit leads the next one. */
const led = (units: string[]) =>
  marines(units.map((uid, at) => entry(uid, { attachedToUid: units[at + 1], nickname: `Unit ${at}` })))

const setup = (mine: Roster, choices: Partial<SetupChoices> = {}): Setup => ({
  choices: { ...initialChoices(null, mine), ...choices },
  list: mine,
  battle: null,
  room: IDLE_ROOM,
  usual: { tracking: 'automatic', battlePoints: false, manualDraws: false, oppManualDraws: false },
})

test.each([
  [
    'a leader’s Scouts move the squad',
    ['lieutenant-in-phobos-armour', 'infiltrator-squad'],
    'scouts infiltrators',
  ],
  [
    'a squad can’t infiltrate if only its leader has Infiltrators',
    ['captain-in-phobos-armour', 'incursor-squad'],
    'scouts',
  ],
  [
    'a second leader moves with them',
    ['lieutenant-in-phobos-armour', 'captain', 'intercessor-squad'],
    'scouts',
  ],
])('a squad and its leaders move together before the battle: %s', (_, units, kinds) => {
  const moves = armyMoves(led(units)).filter(({ riders }) => riders.length)
  expect(moves.map(({ kind }) => kind).join(' ')).toBe(kinds)
  const names = units.map((_, at) => `Unit ${at}`)
  for (const { unit, riders } of moves) expect([...riders, unit]).toEqual(names)
})

test('a leader with Infiltrators among other abilities infiltrates with the squad', () => {
  const units = [entry('autarch', { attachedToUid: 'striking-scorpions' }), entry('striking-scorpions')]
  const kinds = armyMoves(list(units, { factionId: 'aeldari' })).map(({ kind }) => kind)
  expect(kinds).toEqual(['scouts', 'infiltrators'])
})

test('a model that gives Scouts to the unit it leads has no Scouts move when it isn’t leading', () => {
  const wolves = (at?: string) => [entry('cyberwolf', { attachedToUid: at }), entry('fenrisian-wolves')]
  const movesOf = (units: RosterUnit[]) => armyMoves(list(units, { factionId: 'space-wolves' }))
  expect(movesOf(wolves())).toEqual([])
  expect(movesOf(wolves('fenrisian-wolves')).map(({ ability }) => ability)).toEqual(['Scouts 6"'])
})

test('a Scouts ability earned in a Crusade replaces the printed one, but other phones still recognise the move', () => {
  const crusade = crusadeCard({ honours: [{ name: 'Vanguard Espionage' }] })
  const scouting = (more: Partial<RosterUnit>) =>
    armyMoves(marines([entry('scout-squad', more)])).find(({ kind }) => kind === 'scouts')!
  expect(scouting({ crusade }).ability).toBe('Scouts 9"')
  expect(scouting({ crusade }).key).toBe(scouting({}).key)
})

/** An army with a redeploy and Infiltrators. The opponent plays a copy of it. */
const mine = marines([
  entry('wardens-of-ultramar'),
  entry('captain-in-phobos-armour'),
  entry('eliminator-squad'),
])
const theirs = rosterToShared({ ...mine, id: 'theirs' })

const firstSides = (choices: Partial<SetupChoices>, order: keyof PreBattleMovesByStep) => {
  const now = setup(mine, { opponentArmy: theirs, ...choices })
  return preBattleMovesByStep(now)[order].map(({ side }) => side)
}

test('the defender sets up first and the attacker redeploys first, then they take turns', () => {
  expect(firstSides({ defender: 'me' }, 'deploy')).toEqual(['me', 'opponent', 'me', 'opponent'])
  expect(firstSides({ defender: 'me' }, 'redeploy')).toEqual(['opponent', 'me'])
  expect(firstSides({}, 'deploy')).toEqual(['me', 'me', 'opponent', 'opponent'])
})

test('every move has to be ticked off, even if both players have the same list', () => {
  let now = setup(mine, { opponentArmy: rosterToShared(mine) })
  const moves = preBattleMoves(now)
  expect(new Set(moves.map(({ id }) => id)).size).toBe(moves.length)
  for (const { id } of moves) {
    expect(hasPreBattleMovesLeft(now)).toBe(true)
    now = { ...now, choices: withMoveTicked(now, id) }
  }
  expect(hasPreBattleMovesLeft(now)).toBe(false)
  expect(preBattleMoves({ ...now, battle: battle() })).toEqual([])
})

test('on a linked phone, only the moves of its own list and of a teammate without a phone have to be ticked off', () => {
  const boyz = list([entry('boyz')], { id: 'mine' })
  expect(hasPreBattleMovesLeft(setup(boyz, { opponentArmy: theirs }))).toBe(true)
  expect(hasPreBattleMovesLeft(setup(boyz, { opponentArmy: theirs, linkedCode: 'R' }))).toBe(false)
  const pair = { doubles: true, myPartnerArmy: theirs, linkedCode: 'R' } as const
  expect(hasPreBattleMovesLeft(setup(boyz, pair))).toBe(false)
  expect(hasPreBattleMovesLeft(setup(boyz, { ...pair, soloTeam: true }))).toBe(true)
})
