// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { storage } from '@/platform/storage'
import {
  type HeldPref,
  PrefsProvider,
  useCollectionPrefs,
  useHqTiles,
  useTrackerOrder,
  useUnitSort,
} from './PrefsProvider'

const remote = vi.hoisted(() => ({ tell: (_: string[]) => {}, touched: 0 }))
vi.mock('@/prefs/prefsSync', () => ({
  touchPrefs: () => {
    remote.touched += 1
  },
  onRemotePrefs: (listener: (keys: string[]) => void) => {
    remote.tell = listener
    return () => {}
  },
}))

const memory = storage as unknown as { texts: Map<string, string>; fail: boolean }
const SORT = 'quorvel.prefs.unitSort'
const ORDER = 'quorvel.prefs.trackerOrder'
const FIRST_WRITES = {
  'quorvel.prefs.collection.order': '[]',
  'quorvel.prefs.datasheetFolds': '{}',
  'quorvel.prefs.trackerFolds': '{}',
  'quorvel.prefs.trackerOrder': '{}',
  'quorvel.prefs.sheetLayout': '{}',
}

let unmount = () => {}
const settle = () => act(() => new Promise((resolve) => setTimeout(resolve, 5)))

async function show(content: ReactNode, held?: HeldPref[]) {
  ;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render(<PrefsProvider held={held}>{content}</PrefsProvider>))
  unmount = () => act(() => root.unmount())
  await settle()
}

const seen: {
  sort?: ReturnType<typeof useUnitSort>
  order?: ReturnType<typeof useTrackerOrder>
  draws: number
} = { draws: 0 }
function Reader() {
  seen.sort = useUnitSort()
  seen.order = useTrackerOrder()
  seen.draws += 1
  return null
}
function Locker() {
  setLocked = useCollectionPrefs().setCollectionLocked
  return null
}
function Lost() {
  useHqTiles()
  return null
}
let setLocked = (_: boolean) => {}

beforeEach(() => {
  memory.texts.clear()
  memory.fail = false
  remote.touched = 0
})
afterEach(() => unmount())

test('a first start writes five normal forms, a second one nothing', async () => {
  await show(<Reader />)
  expect(Object.fromEntries(memory.texts)).toEqual(FIRST_WRITES)
  expect(remote.touched).toBe(5)
  unmount()
  await show(<Reader />)
  expect(remote.touched).toBe(5)
})

test('a changed preference is stored, and redraws its own readers only', async () => {
  await show([<Reader key="r" />, <Locker key="l" />])
  const draws = seen.draws
  await act(async () => setLocked(true))
  expect(seen.draws).toBe(draws)
  await act(async () => seen.sort!.setUnitSort('points'))
  expect([seen.draws, seen.sort!.unitSort]).toEqual([draws + 1, 'points'])
  await settle()
  expect(memory.texts.get(SORT)).toBe('points')
  expect(memory.texts.get('quorvel.prefs.collection.locked')).toBe('1')
})

test('what a sync has brought is shown, and not sent back', async () => {
  const held = { key: 'held', read: vi.fn() }
  await show(<Reader />, [held])
  memory.texts.set(SORT, 'alpha')
  const touched = remote.touched
  remote.tell([SORT])
  await settle()
  expect([seen.sort!.unitSort, remote.touched, held.read.mock.calls.length]).toEqual(['alpha', touched, 1])
  memory.texts.set('held', 'new')
  memory.texts.delete(SORT)
  remote.tell(['held', SORT])
  await settle()
  expect([seen.sort!.unitSort, held.read.mock.lastCall]).toEqual(['alpha', ['new']])
})

test('a store that cannot be read is not written over', async () => {
  const kept = { '11e': { order: ['a'], hidden: [] } }
  memory.texts.set(ORDER, JSON.stringify(kept))
  memory.fail = true
  await show(<Reader />)
  const hh3 = { order: ['b'], hidden: [] }
  memory.fail = false
  await act(async () => seen.order!.setTrackerOrder('hh3', hh3))
  await settle()
  expect(JSON.parse(memory.texts.get(ORDER)!)).toEqual({ ...kept, hh3 })
})

test('a reader outside the provider is told its name', () => {
  const root = createRoot(document.createElement('div'), { onUncaughtError: () => {} })
  expect(() => act(() => root.render(<Lost />))).toThrow('useHqTiles must be used within a PrefsProvider')
})
