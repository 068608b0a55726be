import { expect, test, vi } from 'vitest'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import { createBattleStore } from '../store/battleStore'
import { createRunStore, type NewRun } from './runStore'

const CUP: NewRun = {
  name: 'Cup',
  date: '2026-03-10',
  armyId: 'a',
  armyName: 'A',
  factionId: 'orks',
  pointsLimit: 2000,
  mode: 'tactical',
  rounds: 3,
}
const KEY = 'quorvel.tournaments.v1:anon'

async function opened(storage = createMemoryStore()) {
  const battles = createBattleStore(storage)
  const runs = createRunStore(storage, battles)
  const names = () => runs.data.getState().views.map(({ run }) => run.name)
  return { storage, battles, runs, names }
}

test('a tournament started before the stored ones were read joins them, also after a failed read', async () => {
  const first = await opened()
  first.runs.follow('anon')
  await vi.waitFor(() => expect(first.runs.data.getState().loaded).toBe(true))
  first.runs.start({ ...CUP, name: 'Old' })
  await first.runs.saved()

  const { storage } = first
  const getMany = storage.getMany
  storage.getMany = () => Promise.reject(new Error('busy'))
  const { runs, names } = await opened(storage)
  runs.follow('anon')
  await vi.waitFor(() => expect(runs.data.getState().loaded).toBe(true))
  storage.getMany = getMany
  runs.start({ ...CUP, name: 'New' })
  await vi.waitFor(() => expect(names().sort()).toEqual(['New', 'Old']))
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
  const record = { date: '2026-03-10', rosterName: 'A', myFactionId: 'orks', opponentName: 'Bo' }
  const game = battles.addBattle({
    ...record,
    opponentFactionId: '',
    result: 'win',
    myScore: 1,
    opponentScore: 0,
    primaryMission: '',
    secondaryMission: '',
    tournament: { id, name: 'Cup', rounds: 3, round: 1 },
  })
  runs.finish(id)
  expect(runs.data.getState().views).toMatchObject([{ finished: true, games: [{ id: game }] }])
  runs.remove(id)
  expect(names()).toEqual([])
  expect(battles.getBattle(game)).toMatchObject(record)
  expect(battles.getBattle(game)).not.toHaveProperty('tournament')
})
