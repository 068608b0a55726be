import { expect, test, vi } from 'vitest'
import { whenAnswered } from './whenAnswered'

const leave = vi.hoisted(() => [] as ((activity: string) => void)[])
vi.mock('./appState', () => ({ onAppActivity: (listener: () => void) => leave.push(listener) }))

test('what waits for its frame as the page is closed is done at once, and only once, with what follows from it', async () => {
  vi.useFakeTimers()
  const save = vi.fn()
  const edit = vi.fn(() => void whenAnswered(save))
  whenAnswered(edit)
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
