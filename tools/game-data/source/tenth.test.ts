import { expect, test } from 'vitest'
import { cataloguesOf, type Node } from './catalogue.ts'
import { model } from './fixtures.ts'
import { unitsOf } from './tenth.ts'
import { CatalogueTree, POINTS_COST_ID } from './tree.ts'

const sold = (name: string, value: number) =>
  model(name, {
    costs: [{ typeId: POINTS_COST_ID, value }],
    categoryLinks: [{ id: name, name: 'Faction: Wolves' }],
  })

function priced(catalogue: Node) {
  const tree = new CatalogueTree([cataloguesOf(new Map([['wolves', catalogue]]))], 'wolves')
  const units = unitsOf(
    { tree, abroad: tree },
    [catalogue],
    1,
    () => [],
    new Set(['Wolves']),
    new Map(),
    () => true,
  )
  return units.map(({ name, legends, tiers }) => [name, legends, tiers[0]?.points])
}

const [older, current] = [sold('Scouts [Legends]', 80), sold('Scouts', 105)]

test.each([
  ['before it', [older, current]],
  ['after it', [current, older]],
])('a current datasheet gets the name that it shares with a Legends datasheet listed %s', (_, entries) => {
  expect(priced({ id: 'wolves', selectionEntries: entries })).toEqual([['Scouts', false, 105]])
})

test('a datasheet without a price of its own gets the price on the catalogue’s link to it', () => {
  const { costs, ...hero } = sold('Hero', 120)
  const link = { id: 'link', name: 'Hero', targetId: hero.id, costs }
  expect(priced({ id: 'wolves', entryLinks: [link], sharedSelectionEntries: [hero] })).toEqual([
    ['Hero', false, 120],
  ])
})
