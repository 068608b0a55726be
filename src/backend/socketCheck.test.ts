/*
 * Runs the check against a simulated socket with fake timers. Each case lets something happen
 * between the heartbeat and the end of the wait, then counts the forced reconnects. Only silence
 * on the same, still open connection may cause one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { checkSocketOnResume } from './socketCheck'

type Listener = (message: { ref: string }) => void

function fakeSocket() {
  const listeners = new Set<Listener>()
  return {
    conn: {},
    connected: true,
    pendingHeartbeatRef: null as string | null,
    // Reads the field through `this`, so that a case can close the connection later with
    // `Object.assign`.
    isConnected() {
      return this.connected
    },
    // A fixed ref lets the cases choose between the matching answer, 7, and one to another
    // message, 6.
    makeRef: () => '7',
    onMessage: (listener: Listener) => {
      listeners.add(listener)
      return listener
    },
    off: (handles: Listener[]) => {
      for (const handle of handles) listeners.delete(handle)
    },
    push: vi.fn(),
    heartbeatTimeout: vi.fn(),
    hear: (ref: string) => {
      // Loops over a copy, because the check removes its listener from within the callback.
      for (const listener of [...listeners]) listener({ ref })
    },
    listeners,
  }
}
const clientOf = (socket: unknown) => ({ socketAdapter: { getSocket: () => socket } })

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

test.each([
  ['no answer on the same connection', () => {}, 1],
  ['an answer to another message', (socket: ReturnType<typeof fakeSocket>) => socket.hear('6'), 1],
  ['an answer', (socket: ReturnType<typeof fakeSocket>) => socket.hear('7'), 0],
  [
    'a new connection meanwhile',
    (socket: ReturnType<typeof fakeSocket>) => Object.assign(socket, { conn: {} }),
    0,
  ],
  [
    'a lost connection',
    (socket: ReturnType<typeof fakeSocket>) => Object.assign(socket, { connected: false }),
    0,
  ],
])(
  'in case of %s, the check of the connection makes the client reconnect %i times',
  (_, meanwhile, times) => {
    const socket = fakeSocket()
    expect(checkSocketOnResume(clientOf(socket))).toBe('sent')
    // While the first check waits for its answer, the same socket isn't probed again.
    expect(checkSocketOnResume(clientOf(socket))).toBe('skipped')
    meanwhile(socket as never)
    // The default wait is 8000 ms, so nothing may happen until the last millisecond.
    vi.advanceTimersByTime(7999)
    expect(socket.heartbeatTimeout).not.toHaveBeenCalled()
    vi.advanceTimersByTime(1)
    expect(socket.heartbeatTimeout).toHaveBeenCalledTimes(times)
    // The listener is gone in every case, whether the answer or the end of the wait removed it.
    expect(socket.listeners.size).toBe(0)
  },
)

test('a socket without the expected methods is left alone', () => {
  const { makeRef: _, ...socket } = fakeSocket()
  expect([socket, null, 'x'].map((given) => checkSocketOnResume(clientOf(given)))).toEqual(
    Array(3).fill('skipped'),
  )
  expect(checkSocketOnResume({})).toBe('skipped')
})
