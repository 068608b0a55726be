/*
 * Exercises the crash log against an in-memory storage, loading a new copy of the module for each
 * test because the log keeps its entries, its pending read and its installed flag at module level.
 * The earlier tests call recordCrash directly and look at how new errors, stored ones and failed
 * reads combine. The later ones install the logger and send errors through a stubbed window or a
 * stubbed ErrorUtils handler, to see which of them reach the log.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { MemoryStore } from '@/platform/testing/memoryStore'

const KEY = 'quorvel.crashlog.v1'

/**
 * Storage is imported after the reset, so the test holds the same storage instance that the newly
 * loaded crash log writes to.
 */
async function fresh(stored?: string) {
  vi.resetModules()
  const { storage } = (await import('@/platform/storage')) as unknown as { storage: MemoryStore }
  if (stored) storage.texts.set(KEY, stored)
  return { storage, log: await import('./crashLog') }
}

// Takes away an ErrorUtils that a test has put on the global object, so a test finds a handler
// only if it sets one up itself.
beforeEach(() => {
  delete (globalThis as { ErrorUtils?: unknown }).ErrorUtils
})

test('an error recorded while the stored log is being read is kept, and so are the stored entries', async () => {
  const { storage, log } = await fresh(JSON.stringify([{ at: 'then', source: 'fatal', message: 'old' }]))
  // Starts the read without waiting, so the error on the next line is recorded while that read is
  // pending.
  log.ensureCrashLogLoaded()
  log.recordCrash('error', new Error('new'))
  await vi.waitFor(() => expect(storage.texts.get(KEY)).toContain('new'))
  expect(log.getCrashLog().map((entry) => entry.message)).toEqual(['new', 'old'])
  expect(JSON.parse(storage.texts.get(KEY)!)).toHaveLength(2)
})

test('a stored log that cannot be read is not overwritten; when the next error is recorded, old and new errors are merged', async () => {
  const stored = JSON.stringify([{ at: 'then', source: 'fatal', message: 'old' }])
  const { storage, log } = await fresh(stored)
  storage.fail = true
  log.recordCrash('error', new Error('one'))
  // Gives the failed read time to settle while storage still fails. The second recordCrash then
  // starts a read of its own.
  await new Promise((resolve) => setTimeout(resolve, 5))
  storage.fail = false
  expect(storage.texts.get(KEY)).toBe(stored)
  log.recordCrash('error', new Error('two'))
  await vi.waitFor(() => expect(storage.texts.get(KEY)).toContain('two'))
  expect(log.getCrashLog().map((entry) => entry.message)).toEqual(['two', 'one', 'old'])
})

test('the log keeps the six newest errors, with a message for any kind of thrown value', async () => {
  // Text that doesn't parse counts as an empty log.
  const { log } = await fresh('not json')
  // Seven errors are recorded in all, so this first one falls off the end of a log of six.
  log.recordCrash('first', new Error('dropped'))
  for (const thrown of [null, 'a text', 3, undefined, new Error('five'), { message: 'six' }])
    log.recordCrash('boundary', thrown)
  expect(log.getCrashLog().map((entry) => entry.message)).toEqual([
    'six',
    'five',
    'unknown error',
    '3',
    'a text',
    'unknown error',
  ])
  expect(log.getCrashLog()[1]!.stack!.split('\n').length).toBeLessThanOrEqual(12)
  // The newest entry was a plain object without a stack, so a blank line and the next entry follow
  // its message directly.
  expect(log.crashLogText()).toMatch(/^\[.+Z\] \(boundary\) six\n\n\[/)
})

test('a browser’s uncaught errors and rejections are recorded once each, except those that are not the app’s fault', async () => {
  const page = new EventTarget()
  vi.stubGlobal('window', page)
  const { log } = await fresh()
  log.installCrashLogger()
  const tell = (name: string, fields: object) => page.dispatchEvent(Object.assign(new Event(name), fields))
  const thrownAt = (place: string) =>
    Object.assign(new Error(place), { stack: `Error: x\n    at f (${place}:1:2)` })

  // Each call builds a new Error, so a repeat can't be recognised by object identity.
  for (const timer of ['one', 'other', 'one', 'other']) tell('error', { error: thrownAt(timer) })
  const reason = new Error('promise')
  // A browser reports one rejected promise once for each caller that waits for it.
  tell('unhandledrejection', { reason })
  tell('unhandledrejection', { reason })
  tell('error', { error: null, message: 'ResizeObserver loop completed with undelivered notifications.' })
  tell('error', { error: thrownAt('chrome-extension://abc/page.js') })
  tell('unhandledrejection', { reason: thrownAt('webkit-masked-url://hidden/') })
  tell('unhandledrejection', { reason: new TypeError('Load failed') })
  tell('error', { error: thrownAt('https://lists.example.org/entry.js') })
  expect(log.getCrashLog().map(({ source, message }) => [source, message])).toEqual([
    ['error', 'https://lists.example.org/entry.js'],
    ['error', 'promise'],
    ['error', 'other'],
    ['error', 'one'],
  ])
  // An error that has dropped out of the log is recorded again.
  for (const timer of ['a', 'b', 'c', 'd', 'e', 'f', 'one']) tell('error', { error: thrownAt(timer) })
  // The errors "a" to "f" fill all six places and push out the earlier "one", so it counts as new.
  expect(log.getCrashLog()[0]!.message).toBe('one')
})

test('the global error handler is wrapped only once, and still gets every error', async () => {
  // Has to come before fresh() imports the crash log, since doMock affects only later imports.
  vi.doMock('@/platform/uncaught', () => import('@/platform/uncaught.ts'))
  vi.doMock('@/platform/webApp', () => import('@/platform/webApp.ts'))
  let handler: (error: unknown, fatal?: boolean) => void = vi.fn()
  const before = handler
  ;(globalThis as { ErrorUtils?: unknown }).ErrorUtils = {
    getGlobalHandler: () => handler,
    setGlobalHandler: (next: typeof handler) => {
      handler = next
    },
  }
  const { log } = await fresh()
  log.installCrashLogger()
  log.installCrashLogger()
  const error = new Error('boom')
  handler(error, true)
  expect(before).toHaveBeenCalledExactlyOnceWith(error, true)
  // Unlike in the browser test, a failed request is recorded here. The newest entry comes first,
  // hence "error" before "fatal".
  handler(new Error('Network request failed'), false)
  expect(log.getCrashLog().map(({ source }) => source)).toEqual(['error', 'fatal'])
})
