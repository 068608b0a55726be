/*
 * Measures clamping, pricing and copying for one list of up to 30 cheap units. The list is kept
 * both as an object and as text: parsing the text gives copies that share nothing with it, while
 * passing the object itself shows the cost of a repeat. `measure` prepares 100 lists for a title
 * and prints the average.
 */
import { getFactionData } from '@/w40k/data/registry'
import { clampComp } from '@/w40k/lists/loadout/clamp'
import { asItComes, unitAsAdded } from '@/w40k/lists/loadout/initialLoadout'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import { rosterShape } from '@/w40k/lists/loadout/unitSizes'
import type { Roster } from '@/w40k/lists/records'

declare const print: (text: string) => void

const started = Date.now()
const faction = getFactionData('11e', 'space-marines')!
/**
 * Leaves out sheets without a composition and those whose first price is 40 or less. A missing
 * price counts as 0.
 */
const sheets = faction.units.filter((sheet) => sheet.composition && (sheet.pricing[0]?.points ?? 0) > 40)
print(`reading a faction of ${faction.units.length} datasheets: ${Date.now() - started} ms`)

const at = { edition: '11e' as const, factionId: faction.id }
const cheapest = [...sheets].sort((a, b) => asItComes(a).total - asItComes(b).total)
const roster: Roster = {
  ...at,
  id: 'l',
  name: 'L',
  factionName: faction.name,
  detachmentNames: [faction.detachments?.[0]?.name ?? ''],
  dpLimit: 3,
  pointsLimit: 2000,
  units: cheapest
    .slice(0, 30)
    .map((sheet, index) => ({ uid: `u${index}`, ...unitAsAdded(sheet, undefined, at) })),
  createdAt: '',
  updatedAt: '',
}
const text = JSON.stringify(roster)
const fresh = (): Roster => JSON.parse(text)

/** Prints the average time of a run, each on a new list for which nothing is cached. */
function measure(title: string, work: (roster: Roster) => unknown, prepare = fresh): void {
  // The lists are prepared before the clock starts, so making them isn't counted.
  const rosters = Array.from({ length: 100 }, prepare)
  const before = Date.now()
  for (const each of rosters) work(each)
  print(`${title}: ${((Date.now() - before) / rosters.length).toFixed(2)} ms`)
}

// Prices `roster` itself, so the later measurements that reuse it or its units find them already
// priced.
print(`${roster.units.length} units of ${rosterPoints(roster)} points, ${Math.round(text.length / 1024)} kB`)
measure('clamping every unit for the first time', (each) => {
  for (const unit of each.units) {
    const { composition, size } = rosterShape(
      getFactionData('11e', each.factionId)?.units.find((sheet) => sheet.id === unit.unitId),
      unit.tierIndex,
    )
    if (composition && unit.comp) clampComp(composition, size, unit.comp)
  }
})
measure('pricing a list for the first time', rosterPoints)
// Only the first unit is a new object, with a new `comp`. The others are the very objects of
// `roster`, as after an edit in the app.
measure('pricing it after an edit of one unit', rosterPoints, () => {
  const { units, ...rest } = roster
  const [first, ...others] = units
  return { ...rest, units: [{ ...first!, comp: fresh().units[0]!.comp }, ...others] }
})
// All 100 runs get the same object here, unlike the runs with `fresh`.
measure('pricing it again', rosterPoints, () => roster)
measure('copying a list with all its records', (each) => JSON.parse(JSON.stringify(each)))
