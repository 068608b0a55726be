/*
 * Checks that `keepOptionOrder` leaves option groups at their old index when a newer pack replaces
 * an older one. Each case gives group titles before and now, turns both into packs of one model,
 * and compares the merged groups as short strings.
 */
import { expect, test } from 'vitest'
import type { HH3Data, HH3OptionGroup } from '@/hh3/data/records'
import { keepOptionOrder } from './places.ts'

/** Game data with a single model and these option groups: "May take: Vexilla" offers a vexilla. */
const packOf = (...groups: string[]): HH3Data => ({
  id: 'hh3',
  factions: [
    {
      id: 'list',
      name: 'List',
      units: [
        {
          id: 'squad',
          name: 'Squad',
          roles: ['Troops'],
          rules: [],
          models: [
            {
              name: 'One',
              weaponGroups: groups.map((group) => {
                // A title without ": " gets a Bolter as its option, so "First" and "First: Bolter"
                // give the same group.
                const [name = '', option = 'Bolter'] = group.split(': ')
                return { name, options: [{ name: option }] }
              }),
            },
          ],
        },
      ],
    },
  ],
})

// In the second case both groups are called "May take", so only the shared Vexilla shows which one
// is old.
test.each([
  [
    ['First', 'Gone', 'Last'],
    ['New', 'Last', 'First'],
    ['First: Bolter', 'Gone: closed', 'Last: Bolter', 'New: Bolter'],
  ],
  [
    ['May take: Vexilla'],
    ['May take: Phosphex shells', 'May take: Vexilla'],
    ['May take: Vexilla', 'May take: Phosphex shells'],
  ],
])(
  'groups keep their index in the next pack, and the index of a removed group isn’t used again: %j',
  (before, now, kept) => {
    const [squad] = keepOptionOrder(packOf(...before), packOf(...now)).factions[0]!.units
    const told = ({ name, gateUnresolved, options: [option] }: HH3OptionGroup) =>
      `${name}: ${gateUnresolved ? 'closed' : option?.name}`
    expect(squad!.models[0]!.weaponGroups!.map(told)).toEqual(kept)
  },
)
