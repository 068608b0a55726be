/*
 * Checks both ways into the battle log: a record made from a finished battle, and a record read
 * from the device or the cloud. The last table covers the running battle itself, whose stored text
 * is repaired by similar rules. Most cases are table rows that name just the fields that matter
 * and compare just those, so that unrelated new fields don't break them.
 */
import { expect, test, vi } from 'vitest'
import { mergeItems } from '@/sync/merge'
import type { BattleSession } from '../records'
import { army, battle } from '../testing'
import { migrateBattleRecord, recordFromSession } from './battleRecord'
import { BATTLE_ITEM_KIND } from './savedBattles'
import { readBattle } from './sessionText'

// Stands in for the real backend client, which the imported modules would otherwise load.
vi.mock('@/backend/client', () => ({ backend: {} }))

const score = (primary: number, secondary: number, cp = 0) => ({ primary, secondary, cp })
const unready = { ...army('orks', []), battleReady: false }

// Each row holds the changes to a default battle and the part of the record that must follow. In
// the first, the player gets 30 + 25 + 10 for a painted army = 65, without the 12 command points,
// and the unpainted opponent stays at 40 + 20 = 60.
test.each<[string, Partial<BattleSession>, object]>([
  [
    'command points don’t count towards the score, and only a painted army earns its bonus',
    { me: score(30, 25, 12), opponent: score(40, 20), myBattleReady: true, opponentArmy: unready },
    { myScore: 65, opponentScore: 60, result: 'win' },
  ],
  ['an unknown army counts as painted', { opponent: score(0, 0) }, { opponentScore: 10, result: 'loss' }],
  [
    'battle points make a narrow lead a draw',
    { me: score(62, 0), opponent: score(58, 0), opponentArmy: unready, battlePoints: true },
    { result: 'draw' },
  ],
  [
    'at an event, a narrow lead is a win even with battle points',
    { me: score(62, 0), opponent: score(58, 0), opponentArmy: unready, battlePoints: true, eventId: 'e' },
    { result: 'win' },
  ],
  ['the player who concedes loses', { me: score(90, 0), conceded: 'me' }, { result: 'loss' }],
  [
    'a battle that was moved back keeps the rounds that it had reached',
    { round: 3, maxRound: 5, maxTurn: 'me', maxPhase: 'end' },
    { roundsPlayed: 5, completed: false },
  ],
  ['the room of a linked battle is stored', { linkRoomCode: 'R' }, { roomCode: 'R' }],
  [
    'the names of a pair are joined',
    { doubles: true, myName: 'Ana', myPartnerName: ' Ben ' },
    { myName: 'Ana & Ben', opponentName: 'Opponent' },
  ],
  [
    'in a pair, a player without a name is called “You”',
    { doubles: true, myPartnerName: 'Ben' },
    { myName: 'You & Ben' },
  ],
])('a battle is recorded as it was played: %s', (_, fields, record) => {
  expect(recordFromSession(battle(fields))).toMatchObject(record)
})

test('a stored record is repaired field by field', () => {
  const clock = { me: -1 }
  // 'lost' is not a known result, so it is worked out from the repaired scores: 3 to 0 is a win.
  // The 9 rounds are cut to 5, and the unknown field `extra` stays.
  const stored = { result: 'lost', myScore: 3, opponentScore: 'x', roundsPlayed: 9, clock, extra: 1 }
  const record = migrateBattleRecord(stored)
  expect(record).toMatchObject({ result: 'win', opponentScore: 0, roundsPlayed: 5, extra: 1 })
  expect([record?.clock, record?.id.length]).toEqual([undefined, expect.any(Number)])
  // A repaired record must be returned as it is: otherwise every start would rewrite the whole log.
  const mended = JSON.parse(JSON.stringify(record))
  // `toBe` asks for the very same object. The trip through JSON has dropped the undefined fields,
  // as storing does, and their absence must not count as damage.
  expect(migrateBattleRecord(mended)).toBe(mended)
  expect(migrateBattleRecord(7)).toBeUndefined()
  // Zero rounds become an absent value and are not raised to 1.
  expect(migrateBattleRecord({ roundsPlayed: 0 })?.roundsPlayed).toBeUndefined()
})

test('a battle from the cloud has the id and time of its row, and a row without a record is skipped', () => {
  const row = { updated_at: '2026-03-01T12:00:00.000Z', deleted: false }
  const rows = [
    { ...row, id: 'a', data: { opponentName: 'Ana' } },
    { ...row, id: 'b', data: null },
    { ...row, id: 'c', data: [1] },
  ]
  const merged = mergeItems(BATTLE_ITEM_KIND, { items: [], pending: [] }, rows)
  expect(merged.map(({ id, updatedAt }) => [id, updatedAt])).toEqual([['a', row.updated_at]])
})

/**
 * Reads a default battle back from its text with some fields spoiled. JSON drops undefined fields,
 * so `undefined` in a row tests a missing one.
 */
const stored = (fields: object) => readBattle(JSON.stringify({ ...battle(), ...fields }), null)?.session

test.each<[string, object, object]>([
  ['rounds out of bounds', { round: 7, maxRound: 2 }, { round: 5, maxRound: 5 }],
  [
    'no furthest position',
    { round: 2.6, phase: 'fight' },
    { round: 3, maxRound: 3, maxTurn: 'me', maxPhase: 'fight' },
  ],
  [
    'texts instead of points',
    { primaryByRound: { me: [1, 'x', 3, 4, 5, 6] } },
    { primaryByRound: { me: [1, 0, 3, 4, 5], opponent: [] } },
  ],
  ['ledger rows without a sum', { cpLog: [{ id: 'a', side: 'me', delta: 'x' }, 4] }, { cpLog: [] }],
  [
    'ledger rows that no screen could show',
    { cpLog: [{ id: 'a', side: 'me', delta: 1, reason: 'r', kind: 'turn', round: 1, phase: {} }] },
    { cpLog: [] },
  ],
  ['no points limit', { pointsLimit: undefined }, { pointsLimit: 2000 }],
  ['a request that asks for nothing', { setupAsk: { id: 'a', firstTurn: 'both' } }, { setupAsk: undefined }],
])('a stored battle is repaired: %s', (_, fields, repaired) => {
  const session = stored(fields)
  // `toMatchObject` accepts an expected `undefined` only if the property exists, so `setupAsk` is
  // written out here.
  expect({ ...session, setupAsk: session?.setupAsk }).toMatchObject(repaired)
})
