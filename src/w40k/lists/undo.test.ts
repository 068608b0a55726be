/*
 * Records edits in a `ListUndo` with made-up times and checks which versions come back. Undo works
 * only on the very object recorded last, so each test passes on the object that the previous step
 * produced. The spacing of the times decides which edits merge into one step.
 */
import { expect, test } from 'vitest'
import type { Roster } from './records'
import { entry, list } from './testing'
import { ListUndo } from './undo'

const time = '2026-03-01T10:00:00.000Z'

/** Renames a list at each of the given times, then undoes everything. Returns the names that come back. */
function stepsAfter(times: readonly number[]) {
  const undo = new ListUndo()
  let current = list()
  for (const at of times) {
    const next = { ...current, name: `${current.name}!` }
    undo.record(current, next, at)
    current = next
  }
  const names: string[] = []
  // Continues from each returned list, because an older object would no longer be accepted.
  for (let back = undo.undo(current, time); back; back = undo.undo(back, time)) names.push(back.name)
  return names
}

// The limit of 800 ms is exclusive. Each change is measured from the one before it, so a run with
// gaps of 700 ms stays one step even after 2100 ms.
test.each([
  ['799 ms apart are one step', [1000, 1799], ['L']],
  ['800 ms apart are two', [1000, 1800], ['L!', 'L']],
  ['in a quick run are one, however long it lasts', [1000, 1700, 2400, 3100], ['L']],
])('changes made close together are one undo step: those %s', (_, times, names) => {
  expect(stepsAfter(times)).toEqual(names)
})

test('notes saved while the player types are one undo step, and deleting text begins a new one', () => {
  const undo = new ListUndo()
  const boyz = (notes?: string) => [entry('boyz', { notes })]
  let current = list(boyz())
  const edits: Partial<Roster>[] = [
    { name: 'Waaagh' },
    { notes: 'Big' },
    { notes: 'Big and green' },
    { units: boyz('Loud') },
    { units: boyz('Loud, fast') },
    { units: boyz() },
  ]
  // Five seconds are too long for ordinary edits to merge but well within the limit for notes.
  for (const [at, edit] of edits.entries()) {
    const next = { ...current, ...edit }
    undo.record(current, next, at * 5000)
    current = next
  }
  const steps: unknown[] = []
  for (let back = undo.undo(current, time); back; back = undo.undo(back, time))
    steps.push([back.name, back.notes, back.units[0]!.notes])
  // Newest first: the deletion, the unit's notes, the list's notes and the name. The two sets of
  // notes don't merge, because they were written in different places.
  expect(steps).toEqual([
    ['Waaagh', 'Big and green', 'Loud, fast'],
    ['Waaagh', 'Big and green', undefined],
    ['Waaagh', undefined, undefined],
    ['L', undefined, undefined],
  ])
})

test('“Undo” brings back notes that were replaced by a longer text', () => {
  const undo = new ListUndo()
  // The second text changes just the last word and adds to it, so it continues the first. The
  // third shares no beginning with it and starts a new step.
  const texts = ['Hold teh', 'Hold the hill', 'Bring dice and the rulebook']
  let current = list()
  for (const [at, notes] of texts.entries()) {
    const next = { ...current, notes }
    undo.record(current, next, at * 5000)
    current = next
  }
  const back = undo.undo(current, time)!
  expect([back.notes, undo.undo(back, time)?.notes]).toEqual([texts[1], undefined])
})

test('of 51 edits the last 50 can be undone', () => {
  const names = stepsAfter(Array.from({ length: 51 }, (_, n) => n * 1000))
  // The oldest step is dropped, so undoing stops at "L!" and the original "L" is out of reach.
  expect([names.length, names.at(-1)]).toEqual([50, 'L!'])
})

test('an undone change can be redone until the next edit that changes something', () => {
  const undo = new ListUndo()
  const first = list()
  const second = { ...first, name: 'second' }
  undo.record(first, second, 1000)
  const back = undo.undo(second, time) as Roster
  // A change of the time stamp alone isn't an edit, so the redo step moves to the new object.
  const stamped = { ...back, updatedAt: 'later' }
  undo.record(back, stamped, 3000)
  expect(undo.canRedo(stamped)).toBe(true)
  const again = undo.redo(stamped, time) as Roster
  expect(again).toEqual({ ...second, updatedAt: time })
  const undone = undo.undo(again, time) as Roster
  const other = { ...undone, name: 'other' }
  undo.record(undone, other, 5000)
  // The last check uses an equal copy, which is refused because the history goes by identity.
  expect([undo.canRedo(other), undo.canUndo(other), undo.canUndo({ ...other })]).toEqual([false, true, false])
})
