import { getFactionData } from '@/data/registry'
import { groupRosterByRole, rosterItems } from '@/rosters/listItems'
import { sortRosters } from '@/rosters/listSort'
import { rosterPoints, unitAsAdded } from '@/rosters/loadout/points'
import type { Roster } from '@/rosters/records'
import { matchesUnit } from '@/rosters/unitSearch'
import { migrateRosterToBook } from '@/rosters/upkeep'

declare const print: (text: string) => void

function time(title: string, work: () => unknown): void {
  const before = Date.now()
  work()
  print(`${title}: ${Date.now() - before} ms`)
}

const faction = getFactionData('11e', 'space-marines')!
const at = { edition: '11e' as const, factionId: faction.id }
const list = (id: number): Roster => ({
  ...at,
  id: `l${id}`,
  name: `List ${id}`,
  factionName: faction.name,
  detachmentNames: [faction.detachments?.[0]?.name ?? ''],
  dpLimit: 3,
  pointsLimit: 2000,
  units: faction.units
    .slice(id % 100, (id % 100) + 25)
    .map((sheet, index) => ({ uid: `u${index}`, ...unitAsAdded(sheet, undefined, at) })),
  createdAt: '',
  updatedAt: '',
})
const text = JSON.stringify(Array.from({ length: 300 }, (_, id) => list(id)))
print(`300 lists of 25 units, ${Math.round(text.length / 1024)} kB`)

let rosters: Roster[] = []
time('parsing all lists', () => {
  rosters = JSON.parse(text)
})
time('bringing all up to the book', () => rosters.map((roster) => migrateRosterToBook(roster)))
time('sorting all by points, the first time', () => sortRosters(rosters, 'points', rosterPoints))
time('sorting all by points again', () => sortRosters(rosters, 'points', rosterPoints))
time('one list by role', () => groupRosterByRole(rosters[0]!, rosterItems(rosters[0]!)))
for (const query of ['l', 'la', 'lan', 'lance']) {
  time(`searching ${faction.units.length} datasheets for "${query}"`, () =>
    faction.units.filter((sheet) => matchesUnit(sheet, query)),
  )
}
