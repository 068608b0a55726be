/*
 * Tests the marks of destroyed units: toggling one, carrying them over to a replaced list, and
 * matching them to rows and labels. A mark is either a bare name, which stands for all units so
 * named, or name, uid and list joined by "::", which stands for a single unit.
 */
import { expect, test } from 'vitest'
import { carryMarks, deadRowUids, markRowLabels, sideInstances, toggleMark } from './marks'

/**
 * A uid starting with "c" makes a Captain, and others make Intercessors.
 */
const units = (list: string, ...uids: string[]) => ({
  list,
  units: uids.map((uid) => ({ uid, name: uid.startsWith('c') ? 'Captain' : 'Intercessors', points: 0 })),
})
const L = sideInstances(units('L', 'u1', 'u2', 'c1'))

// Columns: case, marks before, the unit toggled, marks after. In the second case both Intercessors
// are now destroyed, so their marks merge into the bare name.
test.each<[string, string[], { name: string; uid?: string }, string[] | undefined]>([
  ['one of two', [], { name: 'intercessors', uid: 'u1' }, ['Intercessors::u1::L']],
  [
    'the last one with that name',
    ['Intercessors::u1::L'],
    { name: 'Intercessors', uid: 'u2' },
    ['Intercessors'],
  ],
  [
    'one comes back after all with that name were destroyed',
    ['Intercessors'],
    { name: 'Intercessors', uid: 'u1' },
    ['Intercessors::u2::L'],
  ],
  ['the only one comes back', ['Captain'], { name: 'Captain', uid: 'c1' }, []],
  ['marks of other units stay', ['Tank::', 'Captain::'], { name: 'Captain' }, ['Tank::', 'Captain']],
  ['a name that the side doesn’t have', [], { name: 'Tank' }, undefined],
])('toggling a unit’s mark destroys or revives only that unit: %s', (_, marks, target, after) => {
  expect(toggleMark(marks, L, target)).toEqual(after)
})

// The third column holds the new list's name, then its uids. The number of destroyed units carries
// over: two of two become two of three, marked one by one.
test.each<[string, string[], string[], string[]]>([
  ['the same list', ['Intercessors::u1::L'], ['L', 'u1', 'u2'], ['Intercessors::u1::L']],
  ['two other units', ['Intercessors::u1::L'], ['M', 'u7', 'u8'], ['Intercessors::u7::M']],
  ['one unit instead of two', ['Intercessors::u1::L'], ['M', 'u7'], ['Intercessors']],
  [
    'three units instead of two',
    ['Intercessors'],
    ['M', 'u7', 'u8', 'u9'],
    ['Intercessors::u7::M', 'Intercessors::u8::M'],
  ],
  ['no unit with that name', ['Intercessors::u1::L', 'x::'], ['M', 'c7'], ['Intercessors::u1::L', 'x::']],
])('destroyed units stay marked when the list is replaced: %s', (_, marks, [list, ...uids], after) => {
  expect(carryMarks(marks, { from: L, to: sideInstances(units(list!, ...uids)) })).toEqual(after)
})

test('rows of two merged armies are told apart, and so are units with the same name', () => {
  // These units have no uid, so the mark below names the Captain by position, as "opp-1".
  const unnamed = {
    list: 'P',
    units: [
      { name: 'Tank', points: 0 },
      { name: 'Captain', points: 0, warlord: true },
    ],
  }
  const side = sideInstances(units('L', 'u1', 'c1'), unnamed)
  // The prefix "a:" or "b:" tells which army a row belongs to. The last row has none and is still
  // matched by its uid.
  const rows = ['a:u1', 'a:c1', 'b:u0', 'b:u1', 'u1'].map((uid) => ({ uid }))
  // Only the second army's Captain is marked, so "a:c1" is absent.
  expect([...deadRowUids(['Captain::opp-1::P', 'Intercessors'], side, rows)]).toEqual(['a:u1', 'b:u1', 'u1'])
  expect([...markRowLabels(side).values()]).toEqual(['Intercessors', 'Captain', 'Tank', 'Captain (Warlord)'])
})
