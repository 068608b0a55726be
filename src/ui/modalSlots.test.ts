import { beforeEach, expect, test, vi } from 'vitest'
import { createModalSlots, followFront } from './modalSlots'

let slots: ReturnType<typeof createModalSlots>

beforeEach(() => {
  vi.useFakeTimers()
  const later = (callback: () => void, delay: number) => {
    const timer = setTimeout(callback, delay)
    return () => clearTimeout(timer)
  }
  slots = createModalSlots({ now: () => Date.now(), later })
})

const entry = () => {
  const hold = vi.fn()
  return Object.assign(slots.entry(hold), { hold })
}

/** Milliseconds until the window may open. */
function waitFor(modal: { readonly holding: boolean }): number {
  let waited = 0
  for (; !modal.holding && waited < 2000; waited++) vi.advanceTimersByTime(1)
  return waited
}

test('if two windows are asked for at once, the second opens shortly after the first has closed', () => {
  const [first, second] = [entry(), entry()]
  first.setVisible(true)
  second.setVisible(true)
  expect([first.holding, second.holding, slots.open()]).toEqual([true, false, 1])

  vi.advanceTimersByTime(1000)
  expect(second.holding).toBe(false)
  first.setVisible(false)
  const waited = waitFor(second)
  expect(waited).toBeGreaterThanOrEqual(260)
  expect(waited).toBeLessThanOrEqual(270)
})

test('a window hidden while it waits never opens', () => {
  const [first, second] = [entry(), entry()]
  first.setVisible(true)
  second.setVisible(true)
  second.setVisible(false)
  first.dispose()
  vi.advanceTimersByTime(2000)
  expect(second.hold).not.toHaveBeenCalledWith(true)
  expect(slots.open()).toBe(0)
})

test('of several windows waiting to open, the one that has waited longest opens next', () => {
  const [first, second, third] = [entry(), entry(), entry()]
  first.setVisible(true)
  second.setVisible(true)
  vi.advanceTimersByTime(100)
  third.setVisible(true)
  vi.advanceTimersByTime(3 * 270 - 100)
  first.setVisible(false)
  vi.advanceTimersByTime(270)
  expect([second.holding, third.holding]).toEqual([true, false])
})

test('a window is hidden while its page is covered, and comes back with the page', () => {
  const listeners = new Map<string, () => void>()
  const addListener = (event: string, listener: () => void) => {
    listeners.set(event, listener)
    return () => void listeners.delete(event)
  }
  const modal = entry()
  const untie = followFront({ isFocused: () => true, addListener }, modal.setFront)
  modal.setVisible(true)

  listeners.get('blur')?.()
  expect([modal.holding, slots.open()]).toEqual([false, 0])
  listeners.get('focus')?.()
  expect(waitFor(modal)).toBeGreaterThanOrEqual(260)

  untie()
  expect(listeners.size).toBe(0)
})
