/*
 * Checks the functions that build, turn, read and count battle records, and the log that keeps
 * them on the device. The log runs on an in-memory text store whose `fail` switch makes the device
 * refuse, so a test can start a save, edit the log while that is pending, and then look at what is
 * left. Scores are pairs in order of side number, so with `mySide` 1 the second number is the
 * player's. Expected lists depend on order, because the log puts the latest recorded battle first.
 */
import { expect, test, vi } from 'vitest'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import type { HH3Roster } from '../../lists/records'
import { testForce, withUnits } from '../../testing/forces'
import { TEST_PACK } from '../../testing/pack'
import { battleRecordOf } from '../battleRecord'
import { mergeForces } from '../doubles'
import type { HH3BattleRecord, HH3NewBattleRecord, HH3Side } from '../records'
import { endEarly, newSession } from '../session'
import { battleUnits, numbersOfNamesakes } from '../units'
import { createBattleLog } from './battleLog'
import {
  computeHH3Stats,
  hh3LoggedArmies,
  hh3RecordDetail,
  loggedGameRecord,
  outcomeOf,
  readRecord,
} from './records'

/**
 * Has to match the key in battleLog.ts: one test puts stored records under it, another reads the
 * saved text back from it.
 */
const KEY = 'quorvel.hh3battles.v1'

/**
 * With `mySide` 0, the first number of `vp` is the player's. `more` is spread last, so it
 * overrides these defaults.
 */
const game = (vp: [number, number], more: Partial<HH3NewBattleRecord> = {}): HH3NewBattleRecord => ({
  date: '2026-05-01',
  pointsLimit: 3000,
  missionId: 'crossing',
  vp,
  mySide: 0,
  myForceName: 'Mine',
  theirForceName: 'Theirs',
  completed: true,
  ...more,
})

async function opened(storage = createMemoryStore()) {
  const log = createBattleLog(storage)
  // The stored records load asynchronously. `loaded` turns true after a failed load as well, which
  // the test of that case relies on.
  await vi.waitFor(() => expect(log.data.getState().loaded).toBe(true))
  // Reads the state anew on each call, so a test sees the list as it is at that moment, even while
  // a save is pending.
  return { ...log, storage, items: () => log.data.getState().items }
}

const id = (key: string) => key

test('statistics count a win on whichever side the player fought, and leave out damaged records', () => {
  const records = [
    game([14, 9], { myLegion: 'a' }),
    game([6, 6], { myLegion: 'b' }),
    game([3, 11], { myLegion: 'a' }),
    game([4, 7], { mySide: 1, myLegion: 'b', myAllegiance: 'loyalist' }),
    { ...game([0, 0]), vp: undefined },
  ] as HH3BattleRecord[]
  // Seen from side 1, [4, 7] is 7 points to 4.
  expect(outcomeOf(records[3]!)).toBe('win')
  const stats = computeHH3Stats(records, id, id)
  // Two wins and half a win for the draw, out of 4 games: 2.5 / 4 is 62.5 percent. The fifth
  // record has no score, so it isn't among the games.
  expect(stats.overall).toEqual({ games: 4, wins: 2, draws: 1, losses: 1, winRate: 62.5 })
  // The player's points are 14 + 6 + 3 + 7 and the opponents' 9 + 6 + 11 + 4: both make 30 in 4
  // games.
  expect(stats.averageVp).toEqual({ mine: 7.5, theirs: 7.5 })
  // Both legions have two games, so the win rate decides the order: a win and a draw for `b`, a
  // win and a loss for `a`.
  expect(stats.byLegion.map(({ key, winRate }) => [key, winRate])).toEqual([
    ['b', 75],
    ['a', 50],
  ])
  // The records without an allegiance get no row of their own.
  expect(stats.byAllegiance).toMatchObject([{ key: 'loyalist', label: 'Loyalist', games: 1 }])
})

test('a battle recorded for the wrong side can be switched to the other one, and back', async () => {
  const log = await opened()
  const played = game([14, 9], {
    myLegion: 'a',
    theirAllegiance: 'traitor',
    firstTurn: 'me',
    clock: { me: 5, opponent: 7 },
  })
  const key = await log.record(played)
  log.takeSide(key, 1)
  const [turned] = log.items()
  // The stored pair is still [14, 9]; from side 1 it reads as 9 to 14.
  expect(outcomeOf(turned!)).toBe('loss')
  expect(turned).toMatchObject({
    myForceName: 'Theirs',
    theirForceName: 'Mine',
    theirLegion: 'a',
    myAllegiance: 'traitor',
    firstTurn: 'them',
    clock: { me: 7, opponent: 5 },
  })
  // No legion was entered for the opponent, so after the switch the player has none: the field has
  // to be gone, not just undefined.
  expect(turned).not.toHaveProperty('myLegion')
  log.takeSide(key, 0)
  // Compares only the fields of `played`, since the log has added others, such as the id and the
  // time of the change.
  expect(log.items()[0]).toMatchObject(played)
})

test('a doubles battle counts for the army list of each partner, and one that was cut short isn’t marked as completed', () => {
  const [wolves, machines] = ['space-wolves', 'mechanicum'].map((legion) =>
    testForce({ name: legion, legion }),
  )
  const forces: [HH3Roster, HH3Roster] = [wolves!, mergeForces(machines!, wolves!)]
  const session = endEarly(newSession(TEST_PACK, forces, 0, TEST_PACK.battle!.missions![0]!))
  const record = { ...battleRecordOf(session, forces, 1, '2026-05-01'), id: 'x', createdAt: '' }
  // The identity matters: a new object would mean that a freshly made record already needs
  // repairs.
  expect(readRecord(record)).toBe(record)
  expect(record).toMatchObject({ completed: false, suddenDeath: false })
  const { byLegion, byOpponent } = computeHH3Stats([record], id, id)
  // The player is on side 1, which two partners share, so one battle gives two rows for the player
  // and one for the opponent.
  expect([byLegion, byOpponent].map((rows) => rows.map(({ key }) => key))).toEqual([
    ['mechanicum', 'space-wolves'],
    ['space-wolves'],
  ])
})

test('the thirteenth record makes the oldest one lose its armies and log, but not the number of turns played', async () => {
  const log = await opened()
  const turn = {
    battleTurn: 4,
    totalTurns: 4,
    firstSide: 0 as HH3Side,
    activeSide: 1 as HH3Side,
    step: 12,
    over: true,
  }
  const lines = Array.from({ length: 350 }, (_, at) => ({ at: '', text: `${at}` }))
  const detail = hh3RecordDetail({ armies: [[], []], log: lines, turn })
  for (let count = 0; count < 13; count++) await log.record(game([count, 0], detail))
  // The latest record comes first, so place 12 holds the one recorded first. The others keep 200
  // of their 350 lines.
  expect(log.items().map(({ log: kept }) => kept?.length)).toEqual([...Array(12).fill(200), undefined])
  expect(log.items()[0]!.log![0]!.text).toBe('150')
  expect(log.items()[12]).toMatchObject({ vp: [0, 0], turn: { reached: 4, of: 4 } })
})

test('a battle whose record was saved before the app was killed is recorded only once, and keeps its notes', async () => {
  const log = await opened()
  await log.record(game([1, 0]), 'battle')
  await log.record(game([5, 5]))
  log.update('battle', { notes: 'Close.' })
  log.storage.fail = true
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Not awaited yet: the new record is already in the list while the device is still refusing it,
  // and the next line edits it there.
  const refused = log.record(game([3, 0]), 'battle')
  log.update('battle', { title: 'Meanwhile' })
  await expect(refused).rejects.toThrow()
  // The edit has changed the list meanwhile, so the log can't simply go back to the old list. It
  // puts the earlier record back in place of the refused one.
  expect(log.get('battle')).toMatchObject({ vp: [1, 0], notes: 'Close.' })
  log.storage.fail = false
  await log.record(game([4, 0]), 'battle')
  // Recording under a known id moves the record to the front with its new score, and the notes
  // come from the earlier record.
  expect(log.items()).toMatchObject([{ vp: [4, 0], notes: 'Close.' }, { vp: [5, 5] }])
})

test('a record that the device fails to save isn’t kept, and can be recorded again', async () => {
  const log = await opened()
  const earlier = await log.record(game([1, 0]))
  log.storage.fail = true
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const recording = log.record(game([2, 0]))
  // Changes another record during the save. Going back to the whole list from before the recording
  // would lose this note.
  log.update(earlier, { notes: 'written meanwhile' })
  await expect(recording).rejects.toThrow()
  expect(log.get(earlier)?.notes).toBe('written meanwhile')
  log.storage.fail = false
  await log.record(game([2, 0]))
  expect(log.items().map(({ vp }) => vp)).toEqual([
    [2, 0],
    [1, 0],
  ])
  // Looks at the stored text itself, where the refused attempt must not have left a third record.
  expect(JSON.parse(log.storage.texts.get(KEY)!)).toHaveLength(2)
})

test('if the stored battle log fails to load, a newly recorded game doesn’t replace the stored ones', async () => {
  // `null` and `{}` have no id, so reading drops them. The first entry lacks `createdAt`, which
  // reading fills in.
  const storage = createMemoryStore({ [KEY]: JSON.stringify([{ ...game([1, 0]), id: 'old' }, null, {}]) })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  storage.fail = true
  const log = await opened(storage)
  storage.fail = false
  await log.record(game([2, 0]))
  await log.saved()
  // A second log on the same storage shows what was really saved, not what the first one had in
  // memory.
  const next = await opened(storage)
  expect(next.items().map(({ vp }) => vp)).toEqual([
    [2, 0],
    [1, 0],
  ])
})

test('emptying a record’s title removes it, and leaves the notes unchanged', async () => {
  const log = await opened()
  const record = await log.record(game([1, 0], { title: 'Old', notes: 'Kept' }))
  log.update(record, { title: '' })
  expect(log.get(record)).toMatchObject({ notes: 'Kept' })
  expect(log.get(record)).not.toHaveProperty('title')
})

test('a game entered by hand gets whole points, and a name for its opponent', () => {
  // Both scores need correcting, and the name is nothing but spaces, so it counts as not entered.
  const form = { ...game([0, 0]), myVp: 7.9, theirVp: -3, opponentName: '  ' }
  const entered = loggedGameRecord(form, (legion) => `the ${legion}`, 'Opponent')
  expect(entered).toMatchObject({ vp: [7, 0], theirForceName: 'Opponent', logged: true })
  expect(
    loggedGameRecord({ ...form, theirLegion: 'x' }, (legion) => `the ${legion}`, '').theirForceName,
  ).toBe('the x')
})

test('a record shows which units of its armies were destroyed', () => {
  const force = withUnits(testForce(), {
    'primary/Troops#0': 'Grey Pack',
    'primary/Command#0': 'Wolf Captain',
  })
  // Both sides get the same force, so only the side number can tell the destroyed unit from its
  // twin.
  const fallen = (side: HH3Side, _: string, slot: string) => side === 1 && slot === 'Troops#0'
  const [one, two] = hh3LoggedArmies(TEST_PACK, [force, force], fallen)
  expect(one).toHaveLength(2)
  expect(one.some(({ destroyed }) => destroyed)).toBe(false)
  expect(two.find(({ destroyed }) => destroyed)).toMatchObject({ name: 'Grey Pack', legion: 'space-wolves' })
})

test('a record numbers units with the same name in the same way as the battle', () => {
  // The slots are deliberately listed out of order: both the record and the battle have to sort
  // them.
  const force = withUnits(testForce(), {
    'primary/Troops#1': 'Grey Pack',
    'primary/Command#0': 'Wolf Captain',
    'primary/Troops+#0': 'Grey Pack',
    'primary/Troops#0': 'Grey Pack',
  })
  const [units] = hh3LoggedArmies(TEST_PACK, [force, force], () => false)
  const inBattle = battleUnits(TEST_PACK, force, 0)
  const numbers = numbersOfNamesakes(units.map(({ name }) => name))
  expect(units.map(({ key }, at) => [key, numbers[at]])).toEqual(
    inBattle.map(({ key, number }) => [key, number]),
  )
  // The captain comes first and has no namesake, so no number; the three packs count from 1.
  expect(numbers).toEqual([undefined, 1, 2, 3])
})
