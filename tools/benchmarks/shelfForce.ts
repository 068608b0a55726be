// Measures creating a Horus Heresy force from a collection of 60 units.

import { collectionOf, owned } from '@/collection/testing'
import type { HH3Data } from '@/hh3/data/records'
import { modelsPerBox } from '@/hh3/screens/collection/sizes'
import { createForceFromShelf, fieldableForce } from '@/hh3/screens/collection/startForce'
import { time, timeEach } from './time'

declare const print: (text: string) => void

// Use `require`: with an `import`, the type check would read the whole file.
const data: HH3Data = require('../../server/files/data/hh3.json')

const shared = data.factions.find(({ id }) => id === 'legiones-astartes')!
const entries = shared.units
  .slice(0, 60)
  .map((unit) => owned(unit.id, modelsPerBox(unit), { factionId: shared.id, edition: 'hh3' }))
const collection = collectionOf(...entries)
/**
 * Besides being timed, the result is kept, because the force below is built from it.
 */
const found = time('what a shelf of 60 units fields, the first time', () =>
  fieldableForce(shared, collection, false),
)
// The spread makes a new collection object with the same contents for each run, so the work never
// gets the very object it had before.
timeEach('and after a tap', 20, () => fieldableForce(shared, { ...collection }, false))
const start = () =>
  createForceFromShelf(data, shared, found, {
    name: 'F',
    legion: 'iron-hands',
    allegiance: 'loyalist',
    pointsLimit: 3000,
  })
/**
 * The first run is timed on its own, apart from the repeated ones, and its result supplies the
 * counts printed at the end.
 */
const { force, unplaced, added } = time('a force of them, the first time', start)
timeEach('and with another choice', 10, start)
/**
 * Adds up the filled places over all detachments: two detachments with 3 and 4 fills give 7.
 */
const seated = force.detachments.reduce((sum, { fills }) => sum + fills.length, 0)
print(`  ${seated} units seated, ${unplaced.length} left out, ${added.length} detachments earned`)
