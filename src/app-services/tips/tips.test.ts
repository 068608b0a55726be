/*
 * Checks what buyTip reports for different store behaviours, and which data the readers of the
 * support mode and the reminder accept. The mocked purchaseStore reads `shop.store` on each call,
 * so a test sets that field before it buys. Fake timers stand in for the real wait on a silent
 * store.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { PurchaseStore } from '@/platform/purchases'
import { readReminderState, reminderDue } from './reminder'
import { readSupportMode, SUPPORT_OFF } from './supportMode'
import { buyTip } from './tips'

/**
 * vi.mock factories run before the imports, so the object they share is hoisted with them. Tests
 * swap its field and never the object itself.
 */
const shop = vi.hoisted(() => ({ store: null as PurchaseStore | null }))
vi.mock('@/platform/purchases', () => ({ purchaseStore: () => shop.store }))
vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/account/AuthProvider', () => ({ useAuth: () => ({ user: null }) }))

/**
 * With `known` false the product list is empty, which buyTip turns into “failed” without calling
 * `buy`.
 */
const storeThat = (buy: () => Promise<void>, known = true): PurchaseStore => ({
  products: async (ids) => (known ? ids.map((id) => ({ id, price: '2 €', buy })) : []),
  follow: async () => {},
  // An Error such as “network” becomes “unknown”, and buyTip then answers “unconfirmed”, because
  // the payment may have gone through.
  outcomeOf: (error) => (error === 'cancelled' || error === 'refused' ? error : 'unknown'),
})

beforeEach(() => void vi.useFakeTimers())

test.each([
  ['sells', storeThat(async () => {}), 'done'],
  ['reports that the player cancelled', storeThat(() => Promise.reject('cancelled')), 'cancelled'],
  ['refuses', storeThat(() => Promise.reject('refused')), 'failed'],
  ['does not know the product', storeThat(async () => {}, false), 'failed'],
  ['loses its answer', storeThat(() => Promise.reject(new Error('network'))), 'unconfirmed'],
  ['falls silent', storeThat(() => new Promise(() => {})), 'unconfirmed'],
  ['is not there', null, 'unavailable'],
])(
  'buying a tip reports the right outcome, such as “done”, “failed” or “unconfirmed”, if the store %s',
  async (_, store, result) => {
    shop.store = store
    const bought = buyTip({ id: 'tip', kind: 'tip', size: 'small' })
    // An hour is longer than the ten minutes that buyTip waits, so a purchase that never settles
    // loses the race to the timer.
    await vi.advanceTimersByTimeAsync(3_600_000)
    expect(await bought).toBe(result)
  },
)

test('invalid entries in the file that offers tips are ignored', () => {
  const tip = { id: 'tip.small', kind: 'tip', size: 'small' }
  // Only the first entry survives: the others have an unaccepted size or id, or are no record at
  // all.
  const products = [tip, { ...tip, size: 'large' }, { ...tip, id: 'Tip' }, { ...tip, id: 'x' }, null]
  const file = { mode: 'on', phones: { on: true, products }, tipDays: 3651 }
  expect(readSupportMode(file)).toEqual({ on: true, phones: { on: true, products: [tip] }, tipDays: 90 })
  expect(readSupportMode({ ...file, mode: 'off' }).phones).toEqual({ on: false, products: [tip] })
  expect(readSupportMode({ mode: 'on', phones: { on: true } }).phones.on).toBe(false)
  expect(readSupportMode(null)).toBe(SUPPORT_OFF)
})

test('the reminder that players can tip the developer comes after an hour of use, and again 30 days after the last one', () => {
  const now = Date.parse('2027-02-01')
  const free = { now, enabled: true, supporter: false, inBattle: false, busy: false }
  const due = (stored: object, more: object = {}) =>
    reminderDue(readReminderState(stored), { ...free, ...more })
  expect(due({ minutes: 59.9 })).toBe(false)
  expect(due({ minutes: 60 })).toBe(true)
  // The two invalid entries come before the date, so the reader has to skip them to find the last
  // reminder.
  const shownAt = (daysAgo: number) => ({
    minutes: 60,
    shownAt: ['no time', 7, new Date(now - daysAgo * 86_400_000).toISOString()],
  })
  expect([due(shownAt(29.99)), due(shownAt(30))]).toEqual([false, true])
  for (const stop of [{ supporter: true }, { inBattle: true }, { busy: true }, { enabled: false }])
    expect(due({ minutes: 60 }, stop)).toBe(false)
})
