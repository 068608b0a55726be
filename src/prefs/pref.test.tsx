// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import type { MemoryStore } from '@/platform/testing/memoryStore'
import type { Pref } from './pref'
import { onOrOff, readObject } from './readers'
import { usePref } from './usePref'

const SORT = 'quorvel.prefs.unitSort'
const ORDER = 'quorvel.prefs.trackerOrder'

/** Starts the app on a device with these stored texts. */
async function start(texts: Record<string, string> = {}) {
  // Gives each call its own copies of the modules, so two calls in one test act as two windows, or
  // as two runs of the app.
  vi.resetModules()
  const storage = (await import('@/platform/storage')).storage as unknown as MemoryStore
  // Filled in directly, before `./pref` is imported, so that these texts don't count in
  // `storage.writes`.
  for (const [key, text] of Object.entries(texts)) storage.texts.set(key, text)
  const { pref, ...prefs } = await import('./pref')
  const { unitSort, legendsShown } = await import('./commonPrefs')
  const { trackerOrder } = await import('@/ui/arrange/arrangementPrefs')
  const sent = vi.fn()
  prefs.onSyncedPrefStored(sent)
  return { ...prefs, pref, storage, sent, unitSort, legendsShown, trackerOrder }
}

test('starting the app doesn’t store preferences that the player hasn’t changed', async () => {
  const { whenPrefsLoaded: prefsRead, reloadAndSavePrefs, storage, sent } = await start({ [ORDER]: '{}' })
  // Imported just to run the module: loading a screen's preferences mustn't store anything either.
  await import('@/w40k/screens/shared/sheetPrefs')
  await prefsRead()
  await reloadAndSavePrefs()
  expect([storage.writes, sent.mock.calls.length]).toEqual([0, 0])
})

test('changes that two windows make at the same moment appear in both', async () => {
  const one = await start()
  // The second copy of the modules gets the first one's storage, so the two windows differ in
  // memory but share what is stored.
  vi.doMock('@/platform/storage', () => ({ storage: one.storage }))
  const two = await start()
  vi.doUnmock('@/platform/storage')
  const order = { order: ['a'], hidden: [] }
  // Both windows pass a function that adds one entry. Plain values would replace the whole object,
  // and the later one would win.
  one.trackerOrder.set((orders) => ({ ...orders, one: order }))
  two.trackerOrder.set((orders) => ({ ...orders, two: order }))
  await vi.waitFor(() => {
    for (const { trackerOrder } of [one, two]) expect(trackerOrder.get()).toEqual({ one: order, two: order })
  })
})

test('a change made before the stored values were read is applied on top of them', async () => {
  const kept = { '11e': { order: ['a'], hidden: [] } }
  const { trackerOrder, unitSort, reloadAndSavePrefs, storage } = await start({
    [ORDER]: JSON.stringify(kept),
    [SORT]: 'alpha',
  })
  const hh3 = { order: ['b'], hidden: [] }
  // Nothing has been read yet, so the function has to be applied to the stored orders later. If
  // its result on the empty first value were stored, '11e' would be lost.
  trackerOrder.set((orders) => ({ ...orders, hh3 }))
  // This is also the first value of `unitSort`, yet it must not be skipped as unchanged: the
  // stored 'alpha' has to give way to it.
  unitSort.set('category')
  await reloadAndSavePrefs()
  expect(trackerOrder.get()).toEqual({ ...kept, hh3 })
  expect([JSON.parse(storage.texts.get(ORDER)!), storage.texts.get(SORT)]).toEqual([
    { ...kept, hh3 },
    'category',
  ])
})

test('if the storage fails, nothing in it is overwritten, and waiting changes are stored with the next one', async () => {
  const {
    unitSort,
    legendsShown,
    whenPrefsLoaded: prefsRead,
    reloadAndSavePrefs,
    storage,
    sent,
  } = await start({ [SORT]: 'alpha' })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  storage.fail = true
  await prefsRead()
  legendsShown.set(false)
  // The change to `legendsShown` applies although it couldn't be stored. `unitSort` shows its
  // first value, since the stored 'alpha' couldn't be read.
  expect([await reloadAndSavePrefs(), legendsShown.get(), unitSort.get()]).toEqual([false, false, 'category'])
  storage.fail = false
  expect(sent).not.toHaveBeenCalled()
  // On the value shown so far, 'category', this function changes nothing. The 'points' expected
  // below proves that it is applied to the stored 'alpha' once that can be read.
  unitSort.set((before) => (before === 'alpha' ? 'points' : before))
  expect(await reloadAndSavePrefs()).toBe(true)
  expect([SORT, 'quorvel.prefs.showLegends'].map((key) => storage.texts.get(key))).toEqual(['points', '0'])
  // Two preferences were stored, `showLegends` from the failed attempt and `unitSort`, but the
  // listener is told once for both.
  expect(sent).toHaveBeenCalledTimes(1)
})

test('a value stored by a sync or by another window is shown, and neither sent back nor undone', async () => {
  const {
    unitSort,
    trackerOrder,
    whenPrefsLoaded: prefsRead,
    reloadAndSavePrefs,
    storage,
    sent,
  } = await start()
  await prefsRead()
  await reloadAndSavePrefs()
  // Forgets any calls made during the start, so that the count below covers the reload alone.
  sent.mockClear()
  // Writes past the preferences, as a sync or another window would. The reload is then told which
  // key has changed.
  storage.texts.set(SORT, 'alpha')
  await reloadAndSavePrefs([SORT])
  expect([unitSort.get(), sent.mock.calls.length]).toEqual(['alpha', 0])
  storage.texts.delete(SORT)
  await reloadAndSavePrefs([SORT])
  // A stored text that disappears doesn't reset the preference to its first value: 'alpha' stays.
  expect(unitSort.get()).toBe('alpha')

  const theirs = { order: ['a'], hidden: [] }
  // This time no reload announces the foreign change, so saving has to read the stored orders
  // again before it adds `mine`. Otherwise `theirs` would be overwritten.
  storage.texts.set(ORDER, JSON.stringify({ theirs }))
  trackerOrder.set((orders) => ({ ...orders, mine: theirs }))
  await reloadAndSavePrefs()
  expect(JSON.parse(storage.texts.get(ORDER)!)).toEqual({ theirs, mine: theirs })
})

test('a page that is loaded later gets the stored value at once', async () => {
  const { pref, whenPrefsLoaded: prefsRead } = await start({ 'quorvel.prefs.turnLayouts': '1' })
  await prefsRead()
  // Declared only after the stored values were read, and there is no `await` before `get`: the
  // first value, false, must not show even briefly.
  expect(pref({ key: 'turnLayouts', first: false, read: onOrOff, synced: true }).get()).toBe(true)
})

function Reader<T>({ of, drawn }: { of: Pref<T>; drawn: T[] }) {
  // Runs at each render, so `drawn` is a log of all renders and not just the latest value.
  drawn.push(usePref(of)[0])
  return null
}

test('a component re-renders only for its own preference, and only if that changes', async () => {
  // React expects this flag where `act` is used, and warns without it.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const { pref, unitSort, reloadAndSavePrefs, storage } = await start()
  const folds = pref({ key: 'trackerFolds', first: {}, read: readObject, synced: true })
  const drawn: Record<string, unknown>[] = []
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render(<Reader of={folds} drawn={drawn} />))
  await act(async () => unitSort.set('points'))
  await act(async () => folds.set({ log: true }))
  // The same value in other spacing: comparing texts, or the identity of the parsed objects, would
  // see a change and render again.
  storage.texts.set('quorvel.prefs.trackerFolds', '{ "log": true }')
  await act(async () => void (await reloadAndSavePrefs(['quorvel.prefs.trackerFolds'])))
  // One entry is from the first render and one from the change to `folds`. Neither `unitSort` nor
  // the reload has added a third.
  expect(drawn).toEqual([{}, { log: true }])
  await act(async () => root.unmount())
})
