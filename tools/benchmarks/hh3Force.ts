// Measures calculations for a Horus Heresy force: the candidates for its slots, the totals of 25 units, and the options
// of a Praetor.

import type { HH3Data } from '@/hh3/data/records'
import { addDetachment } from '@/hh3/lists/detachments'
import { detachmentOf, newHH3Roster, setFillConfig } from '@/hh3/lists/force'
import { offerCtxFor } from '@/hh3/lists/gates'
import { offeredGroups } from '@/hh3/lists/offers'
import { rosterTotals } from '@/hh3/lists/rosterTotals'
import { slotCandidates } from '@/hh3/lists/slotFilling'
import { detSlots } from '@/hh3/lists/slots'
import { bigForce, configWithOptions, LEGION } from './bigForce'
import { time, timeEach } from './time'

declare const print: (text: string) => void

// Use `require`: with an `import`, the type check would read the whole file.
const data: HH3Data = require('../../server/files/data/hh3.json')

let force = newHH3Roster(data, { name: 'F', legion: LEGION, allegiance: 'traitor', pointsLimit: 3000 })
const primary = detachmentOf(force, 'primary')!
const troops = detSlots(data, force, primary).find((slot) => slot.role === 'Troops')!
const lords = addDetachment(data, force, 'lord-of-war')
time('the first candidates of all', () => slotCandidates(data, force, 'primary', troops.slotKey))
timeEach('candidates of a legion’s slot', 50, () => slotCandidates(data, force, 'primary', troops.slotKey))
timeEach('candidates of a Lord of War slot', 50, () =>
  slotCandidates(data, lords, 'lord-of-war-1', 'Lord of War#0'),
)

force = bigForce(data)

// Copies the record, so that nothing is cached for it.
const fresh = <T>(record: T): T => JSON.parse(JSON.stringify(record))
const totals = time(`totals of 25 units, the first time`, () => rosterTotals(data, force))
print(`  ${totals.points} points, ${totals.issues.length} issues`)
const copies = Array.from({ length: 20 }, () => fresh(force))
timeEach('totals afresh', copies.length, (turn) => rosterTotals(data, copies[turn]!))

const [first] = detachmentOf(force, 'primary')!.fills
timeEach('totals after one changed pick', 20, (turn) => {
  const config = { ...first!.config, modelCounts: { Nobody: turn } }
  force = setFillConfig(force, 'primary', first!.slotKey, config)
  return rosterTotals(data, force)
})

const praetor = data.factions[0]!.units.find((unit) => unit.name === 'Praetor')!
const context = offerCtxFor(data, force, primary)
timeEach(`offers of a ${praetor.name}`, 20, () =>
  offeredGroups(praetor, fresh(configWithOptions(praetor)), context),
)
