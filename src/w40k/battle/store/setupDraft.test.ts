import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { storage } from '@/platform/testing/storage'
import { army } from '../testing'
import {
  clearDraftLink,
  clearSetupDraft,
  getSetupDraft,
  loadSetupDraft,
  onSetupDraftLoaded,
  setSetupDraft,
} from './setupDraft'

const KEY = 'quorvel.battleSetup.v1:anon'
const rest = () => vi.advanceTimersByTimeAsync(410)
const received = army('orks', [{ name: 'Boyz' }])

beforeEach(async () => {
  vi.useFakeTimers()
  storage.texts.clear()
  await loadSetupDraft('anon')
})
afterEach(() => {
  vi.useRealTimers()
})

test('a restart keeps all choices, but on another day only the link to a room', async () => {
  const restartAfter = async (hours: number) => {
    await rest()
    vi.setSystemTime(Date.now() + hours * 3_600_000)
    await loadSetupDraft('anon')
    await rest()
    return getSetupDraft()
  }
  const chosen = { opponentName: 'Ana', pointsLimit: 1000 }
  setSetupDraft(chosen)
  expect(await restartAfter(8)).toEqual(chosen)
  expect(await restartAfter(8)).toBeNull()
  expect(storage.texts.has(KEY)).toBe(false)

  setSetupDraft({ linkedCode: 'R', opponentArmy: received, opponentName: 'Ana' })
  expect(await restartAfter(20)).toEqual({ linkedCode: 'R', opponentArmy: received })
  const heard = vi.fn()
  onSetupDraftLoaded(heard)
  const loading = loadSetupDraft('anon')
  setSetupDraft({ pointsLimit: 500 })
  await loading
  expect(getSetupDraft()).toEqual({ linkedCode: 'R', opponentArmy: received, pointsLimit: 500 })
  expect(heard).toHaveBeenCalledTimes(1)
})

test('preparing another battle keeps the room, and the army received through it', () => {
  setSetupDraft({ linkedCode: 'R', myRoomTeam: 'host', opponentArmy: received })
  setSetupDraft({ army: { id: 'l', name: 'L', factionId: 'orks' }, opponentArmy: undefined })
  expect(getSetupDraft()).toMatchObject({
    linkedCode: 'R',
    myRoomTeam: 'host',
    opponentArmy: received,
    army: { id: 'l' },
  })
  clearDraftLink()
  expect(getSetupDraft()?.linkedCode).toBeUndefined()
})

test('if the stored link to a room can’t be read, new choices don’t overwrite it', async () => {
  setSetupDraft({ linkedCode: 'R', opponentArmy: received })
  await rest()
  storage.fail = true
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await loadSetupDraft('anon')
  setSetupDraft({ pointsLimit: 500 })
  await rest()
  storage.fail = false
  expect(storage.texts.get(KEY)).toContain('"linkedCode":"R"')
  setSetupDraft({ pointsLimit: 1000 })
  await rest()
  expect(getSetupDraft()).toEqual({ linkedCode: 'R', opponentArmy: received, pointsLimit: 1000 })
  await rest()
  expect(storage.texts.get(KEY)).toContain('"linkedCode":"R"')
})

test('signing in keeps the joined room, and the next person on the phone doesn’t get it', async () => {
  setSetupDraft({ linkedCode: 'R', opponentArmy: received })
  await rest()
  await loadSetupDraft('user')
  expect(getSetupDraft()).toEqual({ linkedCode: 'R', opponentArmy: received })
  await rest()
  await loadSetupDraft('anon')
  expect(getSetupDraft()).toBeNull()
})

test('a cleared draft doesn’t come back with a delayed write', async () => {
  setSetupDraft({ opponentName: 'Ana' })
  clearSetupDraft()
  await rest()
  expect(storage.texts.has(KEY)).toBe(false)
})

test('a window doesn’t overwrite another window’s changes to the draft', async () => {
  const other = new BroadcastChannel('quorvel')
  other.postMessage({ setup: KEY, draft: { linkedCode: 'R' }, chosenAt: Date.now() })
  await vi.waitFor(() => expect(getSetupDraft()).toEqual({ linkedCode: 'R' }))
  setSetupDraft({ opponentName: 'Ana' })
  await rest()
  expect(storage.texts.get(KEY)).toContain('"linkedCode":"R"')

  setSetupDraft({ opponentName: 'Ann' })
  other.postMessage({ setup: KEY, draft: null, chosenAt: 0 })
  await vi.waitFor(() => expect(getSetupDraft()).toBeNull())
  other.close()
  storage.texts.clear()
  await rest()
  expect(storage.texts.has(KEY)).toBe(false)
})
