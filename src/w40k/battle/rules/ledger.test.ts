/*
 * Tests the command-point ledger: sums, undo and redo, the limit on bonus points, which entry a
 * lowered counter takes back, and the entry for primary points. The cases build short ledgers with
 * `ledgerOf` and pick entries by position, since ids are generated anew on each run.
 */
import { expect, test } from 'vitest'
import type { CpLogEntry } from '../records'
import {
  bonusUsed,
  cpAfterRound,
  cpInRound,
  cpTakeBack,
  cpTotal,
  type Ledger,
  type NewLedgerEntry,
  pushCp,
  pushPrimary,
  undoEntry,
} from './ledger'

type Short = [kind: CpLogEntry['kind'], delta: number, round?: number]

/**
 * The kind doubles as the reason, which is why a redone manual entry reads "Redo: manual" below.
 */
const ledgerOf = (...entries: Short[]): CpLogEntry[] =>
  entries.reduce<CpLogEntry[]>(
    (ledger, [kind, delta, round = 1]) => pushCp(ledger, { side: 'me', kind, delta, round, reason: kind }),
    [],
  )
/**
 * A negative position counts from the end, so -1 is the entry added last.
 */
const idAt = (ledger: Ledger, at: number) => ledger.at(at)!.id

test('a side in debt has 0 command points, and new ones pay the debt first', () => {
  let ledger = ledgerOf(['turn', 1], ['ability', 1], ['stratagem', -2])
  // Without the ability point the sum is 1 - 2 = -1, shown as 0. The next point only brings it
  // back to 0.
  ledger = undoEntry(ledger, idAt(ledger, 1), 1)!
  expect(cpTotal(ledger, 'me')).toBe(0)
  expect(cpTotal(pushCp(ledger, { side: 'me', kind: 'turn', delta: 1, round: 2, reason: '' }), 'me')).toBe(0)
})

test('an entry can be undone, redone, and undone again', () => {
  let ledger = ledgerOf(['turn', 1], ['manual', 1])
  const entry = idAt(ledger, 1)
  ledger = undoEntry(ledger, entry, 3)!
  // The undo is logged in round 3, yet the total after round 1 drops too, because the flag sits on
  // the original entry.
  expect([cpTotal(ledger, 'me'), cpAfterRound(ledger, 'me', 1)]).toEqual([1, 1])
  const undo = idAt(ledger, -1)
  ledger = undoEntry(ledger, undo, 3)!
  expect([cpTotal(ledger, 'me'), ledger.at(-1)?.reason]).toEqual([2, 'Redo: manual'])
  // The used undo is now flagged itself, and the redo entry refers to an entry that isn't undone,
  // so neither can be undone. The original entry still can.
  expect([undoEntry(ledger, undo, 3), undoEntry(ledger, idAt(ledger, -1), 3)]).toEqual([undefined, undefined])
  expect(cpTotal(undoEntry(ledger, entry, 3)!, 'me')).toBe(1)
})

test('a side can’t redo a bonus command point after gaining another one in the same round, and can’t undo the Command phase’s point', () => {
  let ledger = ledgerOf(['turn', 1], ['ability', 1])
  expect(undoEntry(ledger, idAt(ledger, 0), 1)).toBeUndefined()
  ledger = undoEntry(ledger, idAt(ledger, 1), 1)!
  const undo = idAt(ledger, -1)
  // This discard takes the bonus of round 1, which blocks the redo of the ability point.
  ledger = pushCp(ledger, { side: 'me', kind: 'discard', delta: 1, round: 1, reason: '' })
  expect([bonusUsed(ledger, 'me', 1), bonusUsed(ledger, 'me', 2)]).toEqual([true, false])
  expect(undoEntry(ledger, undo, 1)).toBeUndefined()
})

test('lowering the counter of gained or spent command points undoes manual adjustments first', () => {
  const ledger = ledgerOf(['turn', 1], ['manual', 1], ['ability', 1], ['discard', 1], ['stratagem', -1])
  // The manual entry wins although the ability point came later.
  expect([cpTakeBack(ledger, 'me', 1, 1), cpTakeBack(ledger, 'me', 1, -1)]).toEqual([
    idAt(ledger, 1),
    idAt(ledger, 4),
  ])
  expect(cpTakeBack(ledgerOf(['turn', 1], ['discard', 1]), 'me', 1, 1)).toBeUndefined()
  expect(cpInRound(ledger, 'me', 1)).toEqual({ command: 1, gained: 3, spent: 1 })
})

test('changing a round’s primary points updates the ledger entry instead of adding another', () => {
  const primary: NewLedgerEntry = {
    side: 'me',
    kind: 'primary',
    delta: 0,
    round: 2,
    reason: 'Disruption',
    vp: 5,
  }
  const first = pushPrimary([], primary)
  // Unchanged points must return the very same array, not a copy.
  expect(pushPrimary(first, primary)).toBe(first)
  expect(pushPrimary(first, { ...primary, vp: 8 })).toMatchObject([{ id: first[0]!.id, vp: 8 }])
})
