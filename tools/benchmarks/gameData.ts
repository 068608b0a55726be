// Reading the built-in game data. Measured with all 28 factions, 1,768 datasheets (5.9 MB, 0.75 MB on the wire):
//   phone's engine: names and counts 0 ms, the largest faction 8 ms, all others 69 ms
//   web start with a processor 4x slower: 1,740 ms with the data, 1,690 ms without; from the cache 1,220 and 1,150 ms
//   (110 and 190 ms more while the data stood in the first script)

import { builtinEdition } from '@/w40k/data/builtin'
import { time } from './time'

let factions = builtinEdition(() => {}).factions
time('names and counts of all factions', () => {
  factions = builtinEdition(() => {}).factions
  return factions.map((faction) => faction.name + faction.unitCount)
})
const largest = factions.find((faction) => faction.id === 'space-marines')!
time(`parsing the largest faction, ${largest.unitCount} datasheets`, () => largest.units)
time('parsing all others', () => factions.map((faction) => faction.units.length))
