import { expect, test, vi } from 'vitest'
import { whenAnswered } from './whenAnswered'

const leave = vi.hoisted(() => [] as ((activity: string) => void)[])
vi.mock('./appState', () => ({ onAppActivity: (listener: () => void) => leave.push(listener) }))

test('what waits for its frame as the page is closed is done at once, and only once', async () => {
  vi.useFakeTimers()
  const edit = vi.fn()
  whenAnswered(edit)
  expect(edit).not.toHaveBeenCalled()
  leave[0]?.('background')
  await null
  expect(edit).toHaveBeenCalledTimes(1)
  vi.runAllTimers()
  expect(edit).toHaveBeenCalledTimes(1)
  vi.useRealTimers()
})
