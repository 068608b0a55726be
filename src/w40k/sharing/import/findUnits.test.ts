/*
 * Checks how `resolveUnit` recognises units in the 11th edition data: by name, by weapons and by
 * price. The tables pair a listed name with the datasheet expected, where undefined means that no
 * guess may be made. The last test instead alters the name of each datasheet in several ways and
 * collects wrong matches.
 */
import { expect, test } from 'vitest'
import type { Faction } from '@/w40k/data/records'
import { getEditionFactions, getFactionData } from '@/w40k/data/registry'
import { resolveUnit } from './findUnits'

/**
 * Without weapons, points or allies, only the steps that compare names can find a unit.
 */
const found = (name: string, faction: Faction) => resolveUnit({ name }, faction, [faction], [])?.unit.name

test.each([
  ['Captain in Terminator Armor', 'Captain in Terminator Armour'],
  ['captain w/ jump packs', 'Captain with Jump Pack'],
  ['Gravis Captain', 'Captain in Gravis Armour'],
  ['Intercesor Squad', 'Intercessor Squad'],
  ['Hell Blasters', 'Hellblaster Squad'],
  ['Dorp Pod', 'Drop Pod'],
  ['Captain in Gravis Aromur', 'Captain in Gravis Armour'],
  ['Terminators (5 models)', 'Terminator Squad'],
  ['Bob - Captain', 'Captain'],
  ['Captain Bob', undefined],
  ['Chaplain in Gravis Armour', undefined],
  ['Squad', undefined],
])('"%s" is recognised as %s', (name, datasheet) => {
  expect(found(name, getFactionData('11e', 'space-marines')!)).toBe(datasheet)
})

// More than half of the listed weapons must be the datasheet's own: one match in four fails, as 2
// * 1 <= 4.
test.each([
  ['Grot Band', ['Grot blasta', 'Scavenged Shivs'], 'Gretchin'],
  ['Kustom Boosta-blasta', ['Burna exhausts', 'Grot blasta', 'Rivet kannon', 'Spiked wheels'], undefined],
])('a unit called "%s" with %s is recognised by its weapons as %s', (name, weapons, datasheet) => {
  const orks = getFactionData('11e', 'orks')!
  const unit = { name, weapons: weapons.map((weapon) => ({ name: weapon, count: 1 })) }
  expect(resolveUnit(unit, orks, [orks], [])?.unit.name).toBe(datasheet)
})

// With one model, a misspelt name needs a price of at least (points - 60) / 2, so 480 points rule
// out any datasheet below 210.
test.each([
  ['Helblade', 115, 'Hellblade', 'chaos-space-marines'],
  ['Fellblade', 480, undefined, 'chaos-space-marines'],
  // The price includes an Enhancement.
  ['Comissar', 65, 'Commissar', 'astra-militarum'],
])('"%s" for %i points is recognised as %s', (name, points, datasheet, factionId) => {
  const faction = getFactionData('11e', factionId)!
  expect(resolveUnit({ name, points }, faction, [faction], [])?.unit.name).toBe(datasheet)
})

/**
 * Swaps the two middle letters of the first longest word: "Drop Pod" becomes "Dorp Pod".
 */
const swapped = (name: string): string => {
  const longest = name.split(' ').reduce((a, b) => (b.length > a.length ? b : a))
  const at = Math.floor(longest.length / 2)
  return name.replace(
    longest,
    longest.slice(0, at - 1) + longest[at] + longest[at - 1] + longest.slice(at + 1),
  )
}

test('a slightly different spelling of a unit’s name never matches another unit', () => {
  const ways: ((name: string) => string)[] = [
    (name) => name.toUpperCase().replace('OUR', 'OR'),
    (name) => `${name}s`,
    (name) => name.replace(' Squad', 's'),
    (name) => name.replace('with', 'w/').replace(/-/g, ' '),
    swapped,
  ]
  const wrong = getEditionFactions('11e').flatMap((faction) =>
    faction.units.flatMap(({ name }) =>
      ways.flatMap((way) => {
        const unit = found(way(name), faction)
        // Finding nothing is accepted here; only another unit's name counts as wrong.
        return unit && unit !== name ? [`${faction.id}: ${way(name)} → ${unit}`] : []
      }),
    ),
  )
  expect(wrong).toEqual([])
})
