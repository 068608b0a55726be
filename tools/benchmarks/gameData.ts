// Measures reading the built-in game data. On a desktop, but in the phone app's JavaScript engine, the largest faction
// takes 8 ms, and all others together 69 ms.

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
