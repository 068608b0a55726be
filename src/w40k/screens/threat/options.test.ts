/*
 * Covers the unit picker of a side that uses a list: an attached leader is folded into the option
 * of the unit it leads, instead of getting an option of its own.
 */
import { expect, test } from 'vitest'
import { entry, list } from '@/w40k/lists/testing'
import { blankSide } from '@/w40k/threat/state'
import { sidePickerContent } from './options'

test('a unit of a list is offered together with its leader, at the price of both in that list', () => {
  const units = [
    entry('b', { unitId: 'boyz', name: 'Boyz' }),
    entry('w', {
      unitId: 'warboss',
      name: 'Warboss',
      attachedToUid: 'b',
      enhancementName: 'Gone',
      enhancementPoints: 25,
    }),
  ]
  const lists = [list(units, { id: 'mine', factionId: 'orks', factionName: 'Orks' })]
  const setup = { ...blankSide(), source: 'roster' as const, rosterId: 'mine' }
  // `resolved: null` is enough, because the label and price are built from the list alone.
  const { options } = sidePickerContent('listUnit', { edition: '11e', lists, setup, resolved: null })
  expect(options.map(({ label, sub }) => `${label}: ${sub}`)).toEqual(['Boyz: Led by Warboss · 210 pts'])
})
