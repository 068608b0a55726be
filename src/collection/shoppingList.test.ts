/*
 * Checks the text of the shopping list line by line, for a list with missing models and for a
 * complete one.
 */
import { expect, test } from 'vitest'
import { type ListCoverage, shoppingListText } from './shoppingList'

const text = (coverage: Partial<ListCoverage>) =>
  shoppingListText({
    rosterName: 'Tide',
    factionName: 'Orks',
    coverage: { units: 3, ownedUnits: 0, modelsMissing: 4, pointsMissing: 155, shopping: [], ...coverage },
  }).split('\n')

test('the shopping list names what is missing, in models or in whole units', () => {
  // The counts 3 and 1 cover the plural and the singular, as well as both ways of counting.
  const shopping: ListCoverage['shopping'] = [
    { name: 'Boyz', models: 3, counting: 'models' },
    { name: 'Trukk', models: 1, counting: 'copies' },
  ]
  // The slice leaves out the closing line, which contains the web host.
  expect(text({ shopping }).slice(0, 5)).toEqual([
    'Still to buy for Tide (Orks)',
    '- Boyz: 3 models',
    '- Trukk: 1 unit',
    '',
    '0 of 3 units owned · 4 to buy · 155 pts',
  ])
  // An empty `shopping` alone decides this, although the default coverage has 4 models missing.
  expect(text({})).toEqual([
    'Still to buy for Tide (Orks)',
    'Nothing: every unit in this list is on the shelf.',
  ])
})
