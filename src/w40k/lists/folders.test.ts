/*
 * Tests how folder names are cleaned up and grouped, how lists are sorted, and which time stamps
 * change when a list is filed or coloured. The cases tell lists apart by id or name and compare
 * the resulting order.
 */
import { expect, test } from 'vitest'
import { sortRosters } from '@/lists/listSort'
import { stampEdit } from '@/lists/stamps'
import type { RosterSort } from '@/prefs/rosterSort'
import { folderName, groupRostersByFolder, setColourTx, setFolderTx } from './folders'
import { entry, list } from './testing'

test.each([
  [' \t ', undefined],
  [null, undefined],
  ['x'.repeat(50), 'x'.repeat(40)],
  [`${'x'.repeat(39)} y`, 'x'.repeat(39)],
  ['My\n  Lists ', 'My Lists'],
])('%j is cleaned up before it becomes a folder name', (typed, name) => {
  expect(folderName(typed)).toBe(name)
})

test('folder names that differ only in letter case are one folder, and “Alpha 2” comes before “Alpha 10”', () => {
  // The index serves as the id and sets the date, so a higher id is newer and `2,0` means newest
  // first. The shared folder keeps the spelling of list 0, the first one met.
  const lists = ['Tournament', undefined, 'tournament', 'Alpha 10', 'Alpha 2'].map((folder, at) =>
    list([], { id: String(at), folder, createdAt: `2026-01-0${at + 1}` }),
  )
  const { folders, unfiled } = groupRostersByFolder(lists, 'newest')
  expect(folders.map((group) => [group.folder, group.rosters.map((each) => each.id).join()])).toEqual([
    ['Alpha 2', '4'],
    ['Alpha 10', '3'],
    ['Tournament', '2,0'],
  ])
  expect(unfiled.map((each) => each.id)).toEqual(['1'])
})

test.each<[RosterSort, string]>([
  ['newest', 'list,List 10,List 2'],
  ['edited', 'List 10,list,List 2'],
  ['alpha', 'list,List 2,List 10'],
  ['points', 'List 2,List 10,list'],
  ['disposition', 'List 2,list,List 10'],
])('lists can be sorted by %s', (sort, names) => {
  // The lists carry different kinds of dates, so `edited` has to compare an edit in March with an
  // update in February and a creation in January.
  const lists = [
    list([entry('u', { points: 9 })], { name: 'List 2', createdAt: '2026-01-01', disposition: 'Disruption' }),
    list([], { name: 'List 10', createdAt: '2026-01-02', disposition: ' ', editedAt: '2026-03-01' }),
    list([], { name: 'list', createdAt: '2026-01-03', updatedAt: '2026-02-01' }),
  ]
  expect(
    sortRosters(lists, sort, (each) => each.units[0]?.points)
      .map((each) => each.name)
      .join(),
  ).toBe(names)
})

test('moving a list into a folder or colouring it doesn’t count as an edit', () => {
  const made = list([], { updatedAt: 'T1' })
  const filed = setFolderTx(made, ' Club ', 'T2')
  expect(filed).toMatchObject({ folder: 'Club', updatedAt: 'T2', editedAt: 'T1' })
  expect(setColourTx(filed, '#a1b2c3', 'T3')).toMatchObject({
    colour: '#A1B2C3',
    updatedAt: 'T3',
    editedAt: 'T1',
  })
  expect('colour' in setColourTx(filed, '', 'T3')).toBe(false)
  // A real edit makes `updatedAt` the time of the edit again, so no separate `editedAt` is left.
  expect(stampEdit(filed, 'T4')).toEqual({ ...made, folder: 'Club', updatedAt: 'T4' })
})
