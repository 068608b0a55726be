/*
 * Runs the telemetry module against a fake service and a fake device under fake timers. The mocks
 * read the switches in device at each call, so a test can take the service offline or make storage
 * fail midway, and calls records each request in order. Each test must get the module through
 * start, after setting what it needs.
 */
import { beforeEach, expect, test, vi } from 'vitest'

/**
 * vi.mock factories are moved above the imports, so the objects that they share with the tests
 * have to be hoisted too.
 */
const { calls, device } = vi.hoisted(() => ({
  calls: [] as [string, Record<string, unknown>][],
  device: { texts: new Map<string, string>(), keeps: true, answers: true },
}))
vi.mock('@/backend/client', () => ({
  backend: {
    rpc: async (name: string, args: Record<string, unknown>) => {
      calls.push([name, args])
      return device.answers
        ? { data: 'session-1', error: null }
        : { data: null, error: { message: 'offline' } }
    },
  },
}))
vi.mock('@/platform/environment', () => ({
  platform: 'android',
  appVersion: '1.2',
  runtimeLabel: 'embedded',
  timezone: () => 'Europe/Berlin',
  locale: () => undefined,
  isAutomated: () => false,
  isProduction: () => true,
  isForeground: () => true,
  onBackground: () => () => {},
  // Engages at once, so the first ping starts inside startTelemetry instead of at a later tick.
  onEngaged: (callback: () => void) => {
    callback()
    return () => {}
  },
  readSetting: async (key: string) => device.texts.get(key) ?? null,
  writeSetting: async (key: string, value: string) => void (device.keeps && device.texts.set(key, value)),
}))

const KEY = 'quorvel.telemetry.installId'
/**
 * The queue, the session and the install id lookup live in module variables; a fresh import keeps
 * one test's state out of the next.
 */
const start = async () => {
  vi.resetModules()
  return import('./telemetry')
}

beforeEach(() => {
  vi.useFakeTimers()
  calls.length = 0
  device.texts.clear()
  Object.assign(device, { keeps: true, answers: true })
})

test('the first 20 events wait until the service has answered, and are then sent in order', async () => {
  device.answers = false
  const { startTelemetry, track, stopTelemetry } = await start()
  for (let at = 0; at < 25; at++) track(`event ${at}`)
  startTelemetry(() => ({ rosters: 2.4, battles: -1 }))
  await vi.advanceTimersByTimeAsync(0)
  expect(calls.map(([name]) => name)).toEqual(['telemetry_ping'])
  expect(calls[0]![1]).toMatchObject({ p_session_id: null, p_locale: null, p_rosters: 2, p_battles: 0 })
  device.answers = true
  // Five ticks of a minute lead to the next ping. Its answer releases the queue, which had dropped
  // events 20 to 24.
  await vi.advanceTimersByTimeAsync(5 * 60_000)
  const events = calls.filter(([name]) => name === 'telemetry_event').map(([, args]) => args.p_name)
  expect(events).toEqual(Array.from({ length: 20 }, (_, at) => `event ${at}`))
  await vi.advanceTimersByTimeAsync(5 * 60_000)
  expect(calls.at(-1)![1]).toMatchObject({ p_session_id: 'session-1', p_install_id: device.texts.get(KEY) })
  expect(device.texts.get(KEY)).toMatch(
    /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/,
  )
  stopTelemetry()
})

test('a device that cannot store an id never sends anything', async () => {
  device.keeps = false
  const { startTelemetry, track } = await start()
  startTelemetry(() => ({ rosters: 0, battles: 0 }))
  // This event is queued while the id is looked up and discarded when reading the id back fails.
  // The later one is refused at once, because telemetry is then disabled.
  track('sync_refused')
  await vi.advanceTimersByTimeAsync(3_600_000)
  track('sync_refused')
  expect(calls).toEqual([])
})
