/*
 * Times the work on 300 stored lists, from parsing to sorting, grouping one by role and searching
 * datasheets. Parsing must come first, as it fills `rosters` for the later steps. Sorting runs
 * twice on the same list objects, so that the first time can be compared with a repeat.
 */
import { groupRosterByRole, rosterItems } from '@/w40k/lists/listItems'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import { migrateRosterToBook } from '@/w40k/lists/migrateRoster'
import type { Roster } from '@/w40k/lists/records'
import { matchesUnit } from '@/w40k/lists/unitSearch'
import { sortRosters } from '../../src/lists/listSort'
import { faction, storedListsText } from './manyLists'
import { time } from './time'

declare const print: (text: string) => void

print(`300 lists of 25 units, ${Math.round(storedListsText.length / 1024)} kB`)

let rosters: Roster[] = []
time('parsing all lists', () => {
  rosters = JSON.parse(storedListsText)
})
time('bringing all up to the book', () => rosters.map((roster) => migrateRosterToBook(roster)))
time('sorting all by points, the first time', () => sortRosters(rosters, 'points', rosterPoints))
time('sorting all by points again', () => sortRosters(rosters, 'points', rosterPoints))
time('one list by role', () => groupRosterByRole(rosters[0]!, rosterItems(rosters[0]!)))
// The queries grow letter by letter, as they do while someone types.
for (const query of ['l', 'la', 'lan', 'lance']) {
  time(`searching ${faction.units.length} datasheets for "${query}"`, () =>
    faction.units.filter((sheet) => matchesUnit(sheet, query)),
  )
}
