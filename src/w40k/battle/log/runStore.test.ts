/*
 * Checks the tournament store together with the battle log, both on one storage kept in memory.
 * The first test makes the storage's bulk read fail, to see what is listed meanwhile and what is
 * kept once reading works again. The second follows a removal through to the games that carried
 * the tournament's tag. `start` gives no id without an identity, so the tests follow "anon" before
 * they start a tournament.
 */
import { expect, test, vi } from 'vitest'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import type { NewBattleRecord } from '../store/battleRecord'
import { createBattleStore } from '../store/battleStore'
import { createTournamentRunStore, type NewTournamentRun } from './runStore'

const CUP: NewTournamentRun = {
  name: 'Cup',
  date: '2026-03-10',
  armyId: 'a',
  armyName: 'A',
  factionId: 'orks',
  pointsLimit: 2000,
  mode: 'tactical',
  rounds: 3,
}
const GAME: NewBattleRecord = {
  date: '2026-03-10',
  rosterName: 'A',
  myFactionId: 'orks',
  opponentName: 'Bo',
  opponentFactionId: '',
  result: 'win',
  myScore: 1,
  opponentScore: 0,
  primaryMission: '',
  secondaryMission: '',
}
/**
 * Must match the key that the store builds for the identity "anon", or the checks of the stored
 * text find nothing.
 */
const KEY = 'quorvel.tournaments.v1:anon'

/**
 * Given the storage of an earlier call, this acts like a second start of the app on the same
 * device: new stores over the same stored text.
 */
async function opened(storage = createMemoryStore()) {
  const battles = createBattleStore(storage)
  const runs = createTournamentRunStore(storage, battles)
  const names = () => runs.data.getState().views.map(({ run }) => run.name)
  return { storage, battles, runs, names }
}

test('a tournament started before the stored ones were read is added to them, even after a failed read', async () => {
  const first = await opened()
  first.runs.follow('anon')
  await vi.waitFor(() => expect(first.runs.data.getState().loaded).toBe(true))
  const old = first.runs.start({ ...CUP, name: 'Old' }) ?? ''
  await first.runs.saved()

  const { storage } = first
  const getMany = storage.getMany
  storage.getMany = () => Promise.reject(new Error('busy'))
  const { battles, runs, names } = await opened(storage)
  // The tag says one round, the stored tournament three. The check further down can thus tell the
  // stored one from one rebuilt from this game.
  battles.addBattle({ ...GAME, tournament: { id: old, name: 'Old', rounds: 1, round: 1 } })
  runs.follow('anon')
  // A timer runs after the pending promise callbacks, so the rejected read has been dealt with by
  // then.
  await new Promise((resolve) => setTimeout(resolve))
  // While the stored tournaments can't be read, none is listed: one rebuilt from its games would lack some of the
  // stored data.
  expect([runs.data.getState().loaded, names()]).toEqual([false, []])
  // Has no effect: a change looks the tournament up among the listed ones, and none is listed yet.
  // That is why "Old" is expected to be unfinished below.
  runs.finish(old)
  storage.getMany = getMany
  runs.start({ ...CUP, name: 'New' })
  await vi.waitFor(() => expect(names().sort()).toEqual(['New', 'Old']))
  expect(runs.data.getState().views).toContainEqual(
    expect.objectContaining({ run: expect.objectContaining({ ...CUP, name: 'Old' }), finished: false }),
  )
  await runs.saved()
  expect(await storage.get(KEY)).toMatch(/"Old"/)
  expect(await storage.get(KEY)).toMatch(/"New"/)
})

test('a removed tournament leaves its games in the log and does not come back', async () => {
  const { battles, runs, names } = await opened()
  runs.follow('anon')
  battles.follow('anon', null)
  await vi.waitFor(() => expect(runs.data.getState().loaded).toBe(true))
  await vi.waitFor(() => expect(battles.data.getState().loaded).toBe(true))
  const id = runs.start(CUP) ?? ''
  const game = battles.addBattle({ ...GAME, tournament: { id, name: 'Cup', rounds: 3, round: 1 } })
  runs.finish(id)
  expect(runs.data.getState().views).toMatchObject([{ finished: true, games: [{ id: game }] }])
  // The log has been read, so the removal happens within this call and needs no waiting.
  runs.remove(id)
  expect(names()).toEqual([])
  expect(battles.getBattle(game)).toMatchObject(GAME)
  expect(battles.getBattle(game)).not.toHaveProperty('tournament')
})
