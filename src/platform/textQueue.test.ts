import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createMemoryStore } from './testing/memoryStore'
import { createTextQueue } from './textQueue'

const leave = vi.hoisted(() => [] as ((activity: string) => void)[])
vi.mock('./appState', () => ({ onAppActivity: (listener: () => void) => leave.push(listener) }))

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => vi.useRealTimers())

test('texts queued in one event are written together, and the next write waits for them', async () => {
  const store = createMemoryStore()
  const log: string[] = []
  const end: (() => void)[] = []
  const queue = createTextQueue({
    ...store,
    async setMany(entries) {
      log.push(entries.map(([key, text]) => `${key}=${text}`).join())
      await new Promise<void>((resolve) => end.push(resolve))
    },
  })
  queue.put('a', '1')
  queue.put('b', () => '2')
  queue.put('a', '3')
  await vi.advanceTimersByTimeAsync(0)
  queue.put('a', '4')
  await vi.advanceTimersByTimeAsync(100)
  expect(log).toEqual(['a=3,b=2'])
  end[0]?.()
  await vi.advanceTimersByTimeAsync(0)
  expect(log).toEqual(['a=3,b=2', 'a=4'])
})

test('a failed write is retried without overwriting a newer text, and reads include what is still waiting', async () => {
  const store = createMemoryStore({ a: 'old', b: 'old' })
  const queue = createTextQueue(store)
  store.setMany = vi.fn(store.setMany).mockRejectedValueOnce(new Error('the disk is full'))
  queue.put('a', 'first')
  queue.put('b', null)
  await vi.advanceTimersByTimeAsync(0)
  expect(await queue.read(['a', 'b'])).toEqual(['first', null])
  queue.put('a', 'second')
  expect(await queue.read(['a'])).toEqual(['second'])
  await vi.advanceTimersByTimeAsync(5000)
  expect(Object.fromEntries(store.texts)).toEqual({ a: 'second' })
})

test('a text saved while the page is being closed does not wait for a timer', async () => {
  const store = createMemoryStore()
  const queue = createTextQueue(store)
  leave.at(-1)?.('background')
  queue.put('notes', 'typed to the end')
  for (let step = 0; step < 5; step++) await null
  expect(store.texts.get('notes')).toBe('typed to the end')
})
