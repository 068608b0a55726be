import { builtinEdition } from '@/data/builtin'

declare const print: (text: string) => void

function time(title: string, work: () => unknown): void {
  const before = Date.now()
  work()
  print(`${title}: ${Date.now() - before} ms`)
}

let factions = builtinEdition(() => {}).factions
time('names and counts of all factions', () => {
  factions = builtinEdition(() => {}).factions
  return factions.map((faction) => faction.name + faction.unitCount)
})
const largest = factions.find((faction) => faction.id === 'space-marines')!
time(`parsing the largest faction, ${largest.unitCount} datasheets`, () => largest.units)
time('parsing all others', () => factions.map((faction) => faction.units.length))
