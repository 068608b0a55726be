/*
 * Checks the army built from the first patrol box: its fixed fields, unit ids that count up from
 * p0 in list order, and a single Warlord.
 */
import { expect, test } from 'vitest'
import { patrolBoxes } from '@/w40k/lists/formats/patrolBoxes'
import { patrolSharedArmy } from './patrolArmy'

test('the army of a Combat Patrol box has the box’s detachment and one Warlord', () => {
  const [box] = patrolBoxes()
  const army = patrolSharedArmy(box!, 'Sam')
  expect(army).toMatchObject({
    displayName: 'Sam',
    patrolId: box!.id,
    limit: 500,
    detachments: [box!.detachment.name],
  })
  expect(army.units.map(({ uid }) => uid)).toEqual(army.units.map((_, at) => `p${at}`))
  expect(army.units.filter(({ warlord }) => warlord)).toHaveLength(1)
})
