/*
 * These tests run the row priorities through their whole life: setting, moving, hiding, separate
 * orders by faction, and reading back what was stored. Most start from equal rows at the default
 * priority of 5, with ordering switched on. Settings are never changed in place, so several tests
 * compare object identity to prove that nothing happened.
 */
import { expect, test } from 'vitest'
import { battle } from '../../testing'
import {
  dropOwnOrder,
  editView,
  hideRow,
  isHidden,
  moveRow,
  NO_PRIORITIES,
  normalizePriorities,
  type PriorityRow,
  prioritize,
  priorityListKey,
  priorityOf,
  priorityView,
  type RowPriorities,
  rowKey,
  startOwnOrder,
  withPriority,
} from './rowPriorities'

const row = (name: string): PriorityRow => ({ source: 'unit', unit: 'Boyz', name })
const [a, b, c] = ['A', 'B', 'C'].map(row) as [PriorityRow, PriorityRow, PriorityRow]
const ON: RowPriorities = { ...NO_PRIORITIES, on: true }
const LIST = 'list:l'

const shown = (priorities: RowPriorities, rows = [a, b, c]) =>
  prioritize(rows, priorities, LIST).shown.map(({ name }) => name)
const numbers = (priorities: RowPriorities, rows = [a, b, c]) =>
  rows.map((each) => priorityOf(priorities, LIST, each))
const withNumbers = (...values: number[]) =>
  values.reduce((next, value, at) => withPriority(next, LIST, [a, b, c][at]!, value), ON)

// Expected numbers are in the order A, B, C, not in the order shown. Ties are first spread by at
// most 0.001, so three rows at 5 become 5, 4.999 and 4.998, and A moved between the others gets
// 4.9985. Where the result would be exactly 0, as between 1 and -1, another number is taken (here
// 0.5), because 0 hides a row.
test.each<[string, RowPriorities, number, number, number[]]>([
  ['to the top of equal rows', ON, 2, 0, [5, 4.999, 6]],
  ['between equal rows', ON, 0, 1, [4.9985, 4.999, 4.998]],
  ['below the last', withNumbers(7, 6, 2), 0, 2, [1, 6, 2]],
  ['below the last at 1, without reaching 0', withNumbers(7, 6, 1), 0, 2, [-1, 6, 1]],
  ['between 1 and -1', withNumbers(2, 1, -1), 0, 1, [0.5, 1, -1]],
  ['rows that are tied just above another', withNumbers(5, 5, 4.9995), 2, 0, [5, 5 - 0.0005 / 3, 6]],
])('moving a row gives it a priority that fits its new place: %s', (_, before, from, to, after) => {
  const order = shown(before).map((name) => [a, b, c].find((each) => each.name === name)!)
  const moved = moveRow(before, LIST, order, from, to)
  numbers(moved).forEach((priority, at) => {
    expect(priority).toBeCloseTo(after[at]!, 6)
  })
  const expected = order.map(({ name }) => name)
  // The inner splice takes the row out before the outer one inserts it, so `to` is an index in the
  // list without that row, as in `moveRow`.
  expected.splice(to, 0, ...expected.splice(from, 1))
  expect(shown(moved)).toEqual(expected)
})

test('two rows that were moved past each other many times are both still shown after a restart', () => {
  for (const [from, to] of [
    [0, 1],
    [1, 0],
  ] as const) {
    let priorities = ON
    let rows = [a, b]
    // Six swaps restore the first order. Moving down each time takes the priorities from 5 to
    // below 0, past the value that would hide a row.
    for (let time = 0; time < 6; time++) {
      priorities = moveRow(priorities, LIST, rows, from, to)
      rows = [rows[1]!, rows[0]!]
    }
    // Reading turns a stored 0 into a hidden row, so a priority that landed on 0 would lose its
    // row here.
    const read = normalizePriorities(JSON.stringify(priorities))
    expect([read, shown(read, [a, b])]).toEqual([priorities, ['A', 'B']])
  }
})

test('moving a row to the place where it already is changes nothing', () => {
  // Index 7 is clamped to 1, where the row already is. In the next case there is no row at index
  // 5.
  expect(moveRow(ON, LIST, [a, b], 1, 7)).toBe(ON)
  expect(moveRow(ON, LIST, [a, b], 5, 0)).toBe(ON)
})

test('core stratagems have one order for all lists, other rows have one for each list', () => {
  const core: PriorityRow = { source: 'stratagem', name: 'Command Re-roll' }
  const edited = withPriority(withPriority(ON, LIST, core, 8), LIST, a, 9)
  expect([priorityOf(edited, 'other', core), priorityOf(edited, 'other', a)]).toEqual([8, 5])
  expect(rowKey({ ...core, as: 'reaction' })).toBe('stratagem||command re roll|reaction')
  // The default of 5 is not stored, and a list left without any priorities loses its entry.
  expect(withPriority(edited, LIST, a, 5).lists).toEqual({})
})

test('rules that the player has hidden are returned separately, but are shown while the player’s own order is switched off', () => {
  const hidden = hideRow(ON, LIST, b)
  expect(prioritize([a, b, c], hidden, LIST)).toEqual({ shown: [a, c], hidden: [b] })
  expect(shown({ ...hidden, on: false })).toEqual(['A', 'B', 'C'])
  expect(isHidden(withPriority(ON, LIST, b, 0), LIST, b)).toBe(true)
})

test('a row order set for battles against one faction doesn’t change the order against other factions', () => {
  const first = (view: RowPriorities) => withPriority(view, LIST, c, 9)
  // Without a separate order for the faction, the edit goes to the usual priorities, which also
  // apply against others.
  expect(priorityView(editView(ON, 'orks', first), 'necrons').lists[LIST]).toBeDefined()
  const own = editView(startOwnOrder(ON, 'orks'), 'orks', first)
  expect([shown(own), shown(priorityView(own, 'orks'))]).toEqual([
    ['A', 'B', 'C'],
    ['C', 'A', 'B'],
  ])
  expect(dropOwnOrder(own, 'orks')).toEqual(ON)
  // An inherited property name such as “constructor” must not pass for a faction with its own
  // order.
  expect(priorityView(own, 'constructor')).toBe(own)
})

// In the last case `on` must be exactly true, 5 is dropped as the default, and x is hidden once
// although both the 0 and the hidden list name it.
test.each<[string, unknown, object]>([
  ['invalid JSON', '{', NO_PRIORITIES],
  ['nothing stored', null, NO_PRIORITIES],
  [
    'a 0 hides a row, and malformed values are dropped',
    {
      on: 1,
      core: { x: 0, y: 5, z: '1' },
      lists: { l: { x: 0, y: 2 }, m: 7 },
      hidden: { core: ['x', 3] },
      vs: { o: 1 },
    },
    { ...NO_PRIORITIES, lists: { l: { y: 2 } }, hidden: { core: ['x'], lists: { l: ['x'] } } },
  ],
])('stored priorities are read without their malformed parts: %s', (_, stored, read) => {
  expect(normalizePriorities(stored)).toEqual(read)
})

test('the player’s order of rules is stored by list id for their own army, and by faction and army name for the opponent’s', () => {
  const session = battle({ rosterId: 'r', opponentFactionId: 'orks' })
  // The player's roster id takes precedence over faction and name. With no opponent army given,
  // the name part stays empty.
  expect([priorityListKey(session, 'me'), priorityListKey(session, 'opponent')]).toEqual([
    'list:r',
    'army:orks:',
  ])
})
