import { expect, test } from 'vitest'
import { battle } from '@/w40k/battle/testing'
import { diagnosticsText } from './diagnosticsText'

test('the shared diagnostics contain the battle, but no code that would let others join it', () => {
  const session = battle({ roomCode: 'K7QX2M', linkRoomCode: 'OLD123', opponentName: 'Ana' })
  const sync = ['10:00:01 [ch] join K7QX2M', '10:00:02 closed OLD123']
  const text = diagnosticsText({ at: 'now', update: null, crashes: 'No crashes recorded.', sync, session })
  expect(text).toMatch(/^Quorvel battle diagnostics · now · dev \/ embedded build\n\n--- CRASH LOG ---/)
  expect(text).toContain('"opponentName":"Ana"')
  expect(text).not.toMatch(/K7QX2M|OLD123/)
  expect(diagnosticsText({ at: '', update: 'u1', crashes: '', sync: [], session: null })).toMatch(
    /update u1[\s\S]*\(empty\)[\s\S]*null$/,
  )
})
