/*
 * Checks that stepping back through a battle agrees with the index of positions, and that texts
 * about phases name the right round, turn and player. Positions are built by a small helper, and
 * the opponent has the first turn in the stepping test.
 */
import { expect, test } from 'vitest'
import { phraseOf, sayEnglish } from '@/i18n/phrase'
import type { BattlePosition } from '../records'
import { earlierPositions, positionIndex } from './positions'
import { outOfPhaseNote, positionPhrase } from './rows/phaseTexts'

const at = (round: number, activeTurn: BattlePosition['activeTurn'], phase: BattlePosition['phase']) => ({
  round,
  activeTurn,
  phase,
})

test('all earlier phases of a battle are listed one by one, back to the start of its first turn', () => {
  const last = at(5, 'me', 'end')
  const all = [last, ...earlierPositions(last, 'opponent')]
  // Five rounds of two turns with six phases make 60 positions. The last one has index 9 * 6 + 5 =
  // 59, and each step back must lower it by exactly 1.
  expect(all.map((position) => positionIndex(position, 'opponent'))).toEqual(
    Array.from({ length: 60 }, (_, index) => 59 - index),
  )
  expect(all.at(-1)).toEqual(at(1, 'opponent', 'command'))
  // The third argument cuts the list short although more phases remain.
  expect(earlierPositions(last, 'opponent', 3)).toHaveLength(3)
})

test('a note says if the use of a rule was recorded in a later phase', () => {
  const entry = {
    id: '',
    at: '',
    undone: false,
    side: 'me',
    delta: 0,
    reason: '',
    kind: 'stratagem',
  } as const
  const recordedIn = { round: 2, turn: 'me', phase: 'fight' } as const
  expect(outOfPhaseNote({ ...entry, round: 2, turn: 'me', phase: 'shooting', recordedIn })).toBe(
    'Out of phase · used in R2 Shooting, recorded in R2 Fight',
  )
  // This entry has no phase, so the note must say so instead of leaving a gap.
  expect(outOfPhaseNote({ ...entry, round: 1, turn: 'opponent', recordedIn })).toBe(
    "Out of phase · used in R1 unknown phase (the other player's turn), recorded in R2 Fight",
  )
})

test.each([
  ['Ana', 'Round 2 · Ana’s turn · Fight'],
  ['', 'Round 2 · your opponent’s turn · Fight'],
])(
  'the text for a phase in the opponent’s turn says whose turn it is; the opponent’s name is "%s"',
  (name, text) => {
    const position = positionPhrase(at(2, 'opponent', 'fight'), false, name)
    expect(sayEnglish(position)).toBe(text)
    // The phrase can also be part of a stored note.
    expect(phraseOf({ key: 'Went back to {target}', vars: { target: position } })).not.toBeNull()
  },
)
