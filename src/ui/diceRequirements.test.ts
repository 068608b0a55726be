/*
 * Parses costs and prints them again, so one expected label covers both the reading and the
 * wording of each cost.
 */
import { expect, test } from 'vitest'
import { diceCostLabel, parseDiceCost } from './diceRequirements'

test.each([
  ['double 4+ or any triple', 'double 4+ or any triple'],
  ['double 6 OR a triple 3 +', 'double 6 or triple 3+'],
  ['Any Double', 'any double'],
  ['Quadruple 1', '4 of a kind 1'],
  ['double 10', 'double 1'],
  ['triple double 3', 'double 3'],
  ['double 4 or or triple 2', 'double 4 or triple 2'],
  ['double or triple 4+', undefined],
  ['double 0', undefined],
  ['2 CP', undefined],
  ['', undefined],
])('the cost "%s" reads as %s', (cost, label) => {
  const requirements = parseDiceCost(cost)
  // A single unreadable alternative makes the whole cost null: "double or triple 4+" fails because
  // its "double" has neither a face nor "any".
  expect(requirements ? diceCostLabel(requirements) : undefined).toBe(label)
})
