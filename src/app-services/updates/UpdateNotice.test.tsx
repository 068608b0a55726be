// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AppUpdates, UpdateState } from '@/platform/appUpdates'

/**
 * The mock factories below need these objects before the imports run. They also outlive
 * vi.resetModules, so `kept` carries stored values from one start to the next while the app's own
 * modules begin anew.
 */
const { fake, tracked, place, listeners, kept } = vi.hoisted(() => ({
  kept: new Map<string, string>(),
  fake: {} as AppUpdates & { now: UpdateState },
  tracked: [] as unknown[],
  place: { path: '/' },
  listeners: new Set<() => void>(),
}))

vi.mock('@/platform/kv', () => ({
  kvGet: async (key: string) => kept.get(key) ?? null,
  kvSet: async (key: string, value: string) => void kept.set(key, value),
}))
vi.mock('@/platform/appUpdates', () => ({ appUpdates: fake }))
vi.mock('@/backend/client', () => ({
  backend: { auth: { stopAutoRefresh: async () => {}, startAutoRefresh: async () => {} } },
}))
vi.mock('../telemetry', () => ({ track: (...event: unknown[]) => tracked.push(event) }))
vi.mock('expo-router', () => ({ usePathname: () => place.path }))
// A hidden dialog renders nothing and the header is always empty, so the text of the page is just
// the message and the button titles, and an empty text means that no notice is shown.
vi.mock('@/ui/Dialog', () => ({
  Dialog: ({ visible, children }: { visible: boolean; children: React.ReactNode }) => visible && children,
}))
vi.mock('@/ui/SheetHeader', () => ({ SheetHeader: () => null }))

const X = 'ab12cd34-0000'
const IDLE: UpdateState = {
  checking: false,
  downloading: false,
  available: false,
  pending: false,
  checked: true,
}

let root: Root
/**
 * Holds the callback registered last with onForeground; calling it plays the player's return to
 * the app.
 */
let foreground = () => {}
vi.mock('@/sync/times', () => ({
  onForeground: (callback: () => void) => {
    foreground = callback
    return () => {}
  },
}))

/** Starts the app again with new modules, but with the same storage. */
async function start(service: Partial<AppUpdates> = {}, path = '/') {
  // Drops module state such as the time of the last check in dataUpdate. The imports further down
  // must come after this, and the theme provider is loaded the same way so that it belongs to the
  // same set of modules as the notice.
  vi.resetModules()
  place.path = path
  tracked.length = 0
  // Changes the object that the mock already handed out instead of replacing it. The defaults are
  // written again at each start, which wipes the overrides of the start before, and `service`
  // comes last so that it wins.
  Object.assign(fake, {
    enabled: true,
    runningId: 'running',
    embedded: false,
    checkEveryMs: 900_000,
    now: IDLE,
    // Reads `now` at the time of the call, so that arrive() can swap the state after the app has
    // started.
    state: () => fake.now,
    on: (listener: () => void) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    check: vi.fn(async () => false),
    fetch: vi.fn(async () => {}),
    reload: vi.fn(async () => {}),
    ...service,
  })
  const { UpdateNotice } = await import('./UpdateNotice')
  const { FactionThemeProvider } = await import('@/theme/ThemeProvider')
  root = createRoot(document.body.appendChild(document.createElement('div')))
  await act(async () =>
    root.render(
      <FactionThemeProvider>
        <UpdateNotice />
      </FactionThemeProvider>,
    ),
  )
}

const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const text = () => document.body.textContent ?? ''

async function arrive(id: string) {
  // The listeners get no arguments and have to read the state themselves, so it is replaced before
  // they are called.
  fake.now = { ...IDLE, pending: true, downloadedId: id }
  await act(async () => {
    for (const listener of listeners) listener()
  })
  // Gives pending promises and short timers time to finish before the test reads the page.
  await pass(300)
}

async function press(label: string) {
  const found = [...document.querySelectorAll<HTMLElement>('[role=button], button')]
  // The title must match exactly. If no button has it, the click throws and the test fails here.
  await act(async () => found.find((element) => element.textContent === label)!.click())
}

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  // Date.now() follows the fake clock too, and the clock runs on across several starts within one
  // test.
  vi.useFakeTimers({ now: Date.parse('2027-01-01') })
})
afterEach(async () => {
  await act(async () => root.unmount())
  // Storage lasts through the restarts within a test, but must not leak into the next test.
  kept.clear()
})

test('the first return to the app looks for a new version, and a failed check is repeated 15 minutes after it began', async () => {
  const check = vi.fn(() => Promise.reject(new Error('offline')))
  await start({ check })
  const comeBack = () => act(async () => foreground())
  await comeBack()
  expect(check).toHaveBeenCalledTimes(1)
  // The wait counts from the start of the check, even a failed one: at 899,999 ms the interval of
  // 900,000 isn't over, and one millisecond later it is.
  await pass(899_999)
  await comeBack()
  expect(check).toHaveBeenCalledTimes(1)
  await pass(1)
  await comeBack()
  expect(check).toHaveBeenCalledTimes(2)
})

test('a restart that did not load the update is reported once, and that update is never offered again', async () => {
  await start()
  await arrive(X)
  await press('Restart Now')
  await pass(300)
  expect(fake.reload).toHaveBeenCalled()
  await act(async () => root.unmount())

  // The running id is still “running” although the recorded restart was meant to load X, which
  // repeatVerdict calls a loop.
  await start()
  await arrive(X)
  expect(text()).toContain('The last restart did not load the new data.')
  expect(text()).not.toContain('Later')
  // start() empties `tracked`, so this is the one event since the second start.
  expect(tracked).toEqual([['ota_restart', { outcome: 'repeat' }]])
  await press('OK')
  await act(async () => root.unmount())

  // Thirteen hours exceed the 12 quiet hours after a restart. The silence that follows therefore
  // comes from the noted loop for X, and a different update may be offered again.
  await pass(13 * 3_600_000)
  await start()
  await arrive(X)
  expect(text()).toBe('')
  expect(tracked).toEqual([])
  await act(async () => root.unmount())
  await start()
  await arrive('another')
  expect(text()).toContain('Restart Now')
})

// The limit of one minute is inclusive. “/battle-stats” shows that a path which merely begins with
// “/battle” doesn't count as a battle.
test.each([
  ['a minute after the start', 60_000, '/', 1],
  ['later', 60_001, '/', 0],
  ['in a battle', 10, '/battle/round/3', 0],
  ['on the page of results', 10, '/battle-stats', 1],
])(
  'an update replaces the build’s own code unasked only in the first minute and outside battles: %s',
  async (_, after, path, times) => {
    await start({ embedded: true, runningId: null }, path)
    await pass(after)
    await arrive(X)
    await pass(300)
    expect(fake.reload).toHaveBeenCalledTimes(times)
  },
)

test('the buttons work again after a restart that hangs, and a failed restart shows its reason', async () => {
  await start({ reload: () => new Promise(() => {}) })
  await arrive(X)
  await press('Restart Now')
  expect(text()).toContain('Restarting…')
  // The reload promise never settles, so only the passing of time can end the “Restarting…” state.
  await pass(8000)
  expect(text()).toContain('Quorvel did not restart.')
  await act(async () => root.unmount())

  await start({ reload: () => Promise.reject(new Error('no room')) })
  await arrive('another')
  // The player isn't asked to restart again within 12 hours of the last restart.
  expect(text()).toBe('')
  await act(async () => root.unmount())
  await pass(12 * 3_600_000)
  await start({ reload: () => Promise.reject(new Error('no room')) })
  await arrive('another')
  await press('Restart Now')
  await pass(300)
  expect(text()).toContain('The restart did not go through (no room).')
  expect(tracked).toEqual([['ota_restart', { outcome: 'failed', detail: 'no room' }]])
  await press('Later')
  await act(async () => root.unmount())
  await start()
  // The silence holds for a different update too, and it survives a new start.
  await arrive('a third')
  expect(text()).toBe('')
})
