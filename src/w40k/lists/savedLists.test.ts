import { expect, test } from 'vitest'
import { getFactionData } from '@/w40k/data/registry'
import { onRosterEvent, type RosterEvent } from './events'
import { unitAsAdded } from './loadout/initialLoadout'
import { rosterPoints } from './loadout/points'
import { validateRoster } from './rules/validate'
import { LIST_ITEM_KIND, readRoster } from './savedLists'
import { entry, list } from './testing'

const [datasheet] = getFactionData('11e', 'orks')!.units.filter(({ composition }) => composition)
const unit = entry('a', unitAsAdded(datasheet!, undefined, { edition: '11e', factionId: 'orks' }))

test.each(['uid', 'unitId', 'name', 'tierIndex', 'points', 'comp', 'wargear'])(
  'if the %s of a stored unit is damaged, its list can still be priced and checked, and the other units are unchanged',
  (field) => {
    for (const damaged of [undefined, null, 5, 'x', [null], {}, { counts: {}, weapons: { Boy: 1 } }]) {
      const stored = list([{ ...unit, [field]: damaged }, unit])
      const roster = readRoster(stored)!
      expect(rosterPoints(roster)).toBeGreaterThanOrEqual(unit.points)
      expect(() => validateRoster(roster)).not.toThrow()
      expect(roster.units[1]).toBe(unit)
    }
  },
)

test('damaged texts of a list and its units are left out', () => {
  const nickname = { a: 1 } as unknown as string
  const roster = readRoster({
    ...list([{ ...unit, nickname, enhancementName: nickname }, unit]),
    disposition: 5,
    notes: [],
  })!
  expect(() => validateRoster(roster)).not.toThrow()
  expect(roster).toEqual(list([unit, unit]))
})

test('a list version that lost a sync conflict becomes a separate list with the same new unit ids in every window, and a “set-apart” event is emitted', () => {
  const events: RosterEvent[] = []
  const stop = onRosterEvent((event) => events.push(event))
  const from = list([entry('u')])
  const [one, other] = [LIST_ITEM_KIND.setApart!(from, 'apart'), LIST_ITEM_KIND.setApart!(from, 'apart')]
  stop()
  expect(one.units).toEqual(other.units)
  expect(one.units[0]?.uid).not.toBe('u')
  expect(events[0]).toEqual({ type: 'set-apart', from, to: one })
})
