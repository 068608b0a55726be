import { expect, test, vi } from 'vitest'
import { getSyncLog, logSync } from './syncLog'

test('the log keeps its latest 80 lines', () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  for (let line = 0; line <= 80; line++) logSync(`line ${line}`)
  expect([getSyncLog().length, getSyncLog()[0]]).toEqual([
    80,
    expect.stringMatching(/^\d\d:\d\d:\d\d .*line 1$/),
  ])
})
