import { expect, test, vi } from 'vitest'
import { afterNextPaint } from './afterNextPaint'

const leave = vi.hoisted(() => [] as ((activity: string) => void)[])
vi.mock('./appState', () => ({ onAppActivity: (listener: () => void) => leave.push(listener) }))

test('when the page is closed, work that waits for a frame runs at once and only once, and so does any work that it starts', async () => {
  vi.useFakeTimers()
  const save = vi.fn()
  const edit = vi.fn(() => void afterNextPaint(save))
  afterNextPaint(edit)
  expect(edit).not.toHaveBeenCalled()
  leave[0]?.('background')
  await null
  await null
  expect(edit).toHaveBeenCalledTimes(1)
  expect(save).toHaveBeenCalledTimes(1)
  vi.runAllTimers()
  expect(edit).toHaveBeenCalledTimes(1)
  vi.useRealTimers()
})
