/*
 * Drives `followEvent` on fake time, with fakes for the service, the change notices and the app's
 * activity. Tests that send notices call `follow` and let a `reload` finish first, because the
 * follower subscribes only once an event is in its store; before that, `live.notice` isn't its
 * callback. Advancing the clock then runs the delayed fetches, which are counted by the calls of
 * `getEventByCode`, the first step of a load.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { followEvent } from './follower'
import type { Event, EventBundle } from './records'

const event = { id: 'e', code: 'ABCDEF', private: undefined } as Event
const bundle: EventBundle = { players: [], pairings: [], teams: [], matches: [] }
const found = <T>(data: T) => Promise.resolve({ data, error: null })
const failed = () => Promise.resolve({ data: null, error: 'offline' })

/**
 * `vi.mock` is moved above the imports, so what its factories use has to be created by
 * `vi.hoisted`.
 */
const service = vi.hoisted(() => ({
  getEventByCode: vi.fn(),
  getEventById: vi.fn(),
  getEventBundle: vi.fn(),
  eventCodeDeleted: vi.fn(),
}))
vi.mock('./service/reads', () => service)
const live = vi.hoisted(() => ({ notice: () => {} }))
vi.mock('./service/live', () => ({
  subscribeEvent: (_: string, onChange: () => void) => {
    live.notice = onChange
    return () => {}
  },
}))
const phone = vi.hoisted(() => ({ activity: 'active', wake: () => {} }))
vi.mock('@/platform/appState', () => ({
  appActivity: () => phone.activity,
  onAppActivity: (listener: (activity: string) => void) => {
    // Sets the activity before telling the listener, since the follower asks `appActivity` when a
    // delayed fetch is due. `beforeEach` doesn't reset it, so a test that goes to the background
    // has to wake the phone again.
    phone.wake = () => {
      phone.activity = 'active'
      listener('active')
    }
    return () => {}
  },
}))

beforeEach(() => {
  vi.useFakeTimers()
  service.getEventByCode.mockReset().mockImplementation(() => found(event))
  service.getEventById.mockReset().mockImplementation(() => found(null))
  service.getEventBundle.mockReset().mockImplementation(() => found(bundle))
  service.eventCodeDeleted.mockReset().mockResolvedValue(false)
})
afterEach(() => vi.useRealTimers())

test('a failed load reports the error, and keeps the event that was loaded before, if any', async () => {
  // The lower-case code has to match `ABCDEF`, or the load would end with `movedTo`.
  const { store, reload } = followEvent('abcdef')
  service.getEventBundle.mockImplementationOnce(failed)
  await reload()
  expect(store.getState()).toMatchObject({ problem: 'offline', loading: false })
  expect(store.getState().event).toBeUndefined()
  await reload()
  service.getEventByCode.mockImplementationOnce(failed)
  await reload()
  expect(store.getState()).toMatchObject({ event, problem: 'offline', deleted: false })
})

// The timer of `follow` ticks every 30 s: 1 s + 30 s passes its first tick, while waking needs
// only the gap between fetches.
test.each([
  ['the phone is woken', () => phone.wake(), 1000],
  ['half a minute has passed', () => {}, 30_000],
])('if the reload after a change notice fails, it is repeated once %s', async (_, act, wait) => {
  const { store, reload, follow } = followEvent('ABCDEF')
  const stop = follow()
  await reload()
  service.getEventByCode.mockImplementationOnce(failed)
  live.notice()
  await vi.advanceTimersByTimeAsync(1000)
  expect(store.getState().problem).toBe('offline')
  act()
  await vi.advanceTimersByTimeAsync(wait)
  expect(store.getState().problem).toBeUndefined()
  stop()
})

test('in the background, neither notices nor the timer reload the event; coming back to the foreground does', async () => {
  // A private event is due at each tick of the timer, so the 90 s below cover three ticks that
  // must fetch nothing.
  service.getEventByCode.mockImplementation(() => found({ ...event, private: true }))
  const { reload, follow } = followEvent('ABCDEF')
  const stop = follow()
  await reload()
  service.getEventByCode.mockClear()
  phone.activity = 'background'
  live.notice()
  await vi.advanceTimersByTimeAsync(90_000)
  expect(service.getEventByCode).not.toHaveBeenCalled()
  phone.wake()
  await vi.advanceTimersByTimeAsync(1000)
  expect(service.getEventByCode).toHaveBeenCalledOnce()
  stop()
})

test('changes are loaded at once even on a phone whose clock has been set back', async () => {
  const { reload, follow } = followEvent('ABCDEF')
  const stop = follow()
  await reload()
  service.getEventByCode.mockClear()
  // The last fetch now lies two hours ahead; a wait counted from it would last 7,200,600 ms.
  vi.setSystemTime(Date.now() - 7_200_000)
  live.notice()
  await vi.advanceTimersByTimeAsync(1000)
  expect(service.getEventByCode).toHaveBeenCalledOnce()
  stop()
})

test('an event that is no longer found by its code is looked up by id, to tell a new code from a deleted event', async () => {
  const { store, reload } = followEvent('ABCDEF')
  await reload()
  service.getEventByCode.mockImplementation(() => found(null))
  service.getEventById.mockImplementationOnce(() => found({ ...event, code: 'NEWNEW' }))
  await reload()
  expect(store.getState()).toMatchObject({ event, movedTo: 'NEWNEW' })
  // `getEventById` finds nothing by default, and the id is known from the first load, so the event
  // counts as deleted without asking `eventCodeDeleted`.
  await reload()
  expect(store.getState()).toMatchObject({ event: undefined, deleted: true })
  expect(service.eventCodeDeleted).not.toHaveBeenCalled()
})

test('128 notices within a second lead to three reloads, the last one after the last notice', async () => {
  const { reload, follow } = followEvent('ABCDEF')
  // Each fetch takes a moment, so that notices arrive during it.
  service.getEventBundle.mockImplementation(async () => {
    await new Promise((resolve) => setTimeout(resolve, 150))
    return { data: bundle, error: null }
  })
  const stop = follow()
  void reload()
  await vi.advanceTimersByTimeAsync(2000)
  service.getEventByCode.mockClear()
  // Notices come from 0 to 889 ms, and the loop ends at 896. Fetches start at about 0, 600 and
  // 1200 ms, so two have begun by then and the third follows the last notice.
  for (let n = 0; n < 128; n++) {
    live.notice()
    await vi.advanceTimersByTimeAsync(7)
  }
  const before = service.getEventByCode.mock.calls.length
  await vi.advanceTimersByTimeAsync(900)
  expect(before).toBeLessThan(3)
  expect(service.getEventByCode).toHaveBeenCalledTimes(3)
  stop()
})
