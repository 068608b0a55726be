/*
 * Checks which button `entryAction` offers for an entry. Each case is a small log whose first
 * entry is the one asked about, seen from a linked phone, so the entry's side matters too.
 */
import { expect, test } from 'vitest'
import type { Side } from '@/battle/sides'
import type { CpLogEntry, CpLogEntryKind } from '@/w40k/battle/records'
import { entryAction } from './entryAction'

/**
 * The kind doubles as the id, so two entries of one kind in a log would share an id unless
 * `fields` sets another.
 */
const entry = (kind: CpLogEntryKind, fields: Partial<CpLogEntry> = {}): CpLogEntry => ({
  id: kind,
  at: '',
  undone: false,
  side: 'me',
  delta: 0,
  reason: '',
  kind,
  round: 1,
  ...fields,
})

/**
 * The target is already marked as undone, and `refId` finds it because its id is its kind.
 */
const undoOf = (reason: string, kind: CpLogEntryKind) => {
  const target = entry(kind, { reason, undone: true })
  return [entry('undo', { refId: kind }), target] as const
}

test.each<[string, readonly CpLogEntry[], Side, string | undefined]>([
  ['a Stratagem', [entry('stratagem')], 'me', 'undo'],
  ['a Stratagem used on the other phone', [entry('stratagem')], 'opponent', undefined],
  ['an entry that was undone', [entry('manual', { undone: true })], 'me', undefined],
  ['a Command phase', [entry('turn')], 'me', undefined],
  ['a score', [entry('secondary')], 'me', undefined],
  ['an undo', undoOf('Adjusted +', 'manual'), 'me', 'redo'],
  ['the undo of New Orders', undoOf('New Orders: Beacon', 'stratagem'), 'me', undefined],
  ['the undo of a discard', undoOf('Discard for CP: Beacon', 'discard'), 'me', undefined],
  ['the undo of a swap', undoOf('Swapped back: Beacon', 'discard'), 'me', undefined],
])('the log offers to undo or redo an entry only if that is possible: %s', (_, log, side, action) => {
  // The side is set on a copy, so the log itself still holds the original entry.
  const [first] = log
  expect(entryAction({ ...first!, side }, log, true)).toBe(action)
})
