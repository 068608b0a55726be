/*
 * Checks how a datasheet finds its unit in a running battle. `keyOf` asks `hh3SheetBattle` for the
 * side on which a force fights and hands that place to `hh3SheetMark`, which gives the unit's
 * battle key or undefined. The table varies the roster ids and the phone's seat; the later tests
 * cover the destroyed mark and the regrouping of rows.
 */
import { expect, test } from 'vitest'
import type { HH3Roster } from '../lists/records'
import { testForce, withUnits } from '../testing/forces'
import { TEST_PACK } from '../testing/pack'
import { mergeForces } from './doubles'
import type { HH3BattleSession, HH3Side } from './records'
import { newSession, setCondition } from './session'
import { hh3SheetBattle, hh3SheetMark, hh3SinkDestroyed } from './sheetMarks'

const wolves = withUnits(testForce({ id: 'a' }), { 'primary/Troops#0': 'Grey Pack' })
const line = withUnits(testForce({ id: 'b' }), { 'primary/Troops#0': 'Line Squad' })
const machines = testForce({ id: 'c', legion: 'mechanicum' })
const [mission] = TEST_PACK.battle!.missions!
const battle = (one: HH3Roster, two: HH3Roster) => newSession(TEST_PACK, [one, two], 0, mission!)

const slot = (unitId: string) => ({ detKey: 'primary', slotKey: 'Troops#0', unitId })
/**
 * The unit id comes from the first fill, while `slot` names Troops#0 of "primary", so both must
 * mean the same slot or no mark is found.
 */
const keyOf = (session: HH3BattleSession, force: HH3Roster, seat?: HH3Side | 'watch') =>
  hh3SheetMark(session, hh3SheetBattle(session, force, seat), slot(force.detachments[0]!.fills[0]!.unitId))
    ?.key

const doubles = battle(machines, mergeForces(wolves, line))
/**
 * No side has the id "copy", so this force can only be found by comparing its slots with those of
 * the seat's side.
 */
const copied = { ...wolves, id: 'copy' }

test.each([
  ['a whole side', battle(machines, wolves), wolves, undefined, '1:primary:Troops#0'],
  ['the first of two forces', doubles, wolves, undefined, '1:primary:Troops#0'],
  ['the second of two forces', doubles, line, undefined, '1:p2-primary:Troops#0'],
  ['a force that doesn’t fight', battle(machines, wolves), line, 0, undefined],
  ['both sides, on one phone', battle(wolves, wolves), wolves, undefined, undefined],
  ['both sides, watched', battle(wolves, wolves), wolves, 'watch', undefined],
  ['both sides, on the phone of side two', battle(wolves, wolves), wolves, 1, '1:primary:Troops#0'],
  ['a copy under another id', battle(machines, wolves), copied, 1, '1:primary:Troops#0'],
  ['a copy on a phone without a side', battle(machines, wolves), copied, undefined, undefined],
] as const)('%s: the sheet marks the unit that fights', (_, session, force, seat, key) => {
  expect(keyOf(session, force, seat)).toBe(key)
})

test('a datasheet shows that its unit was destroyed, unless the slot’s unit has been changed since the battle began', () => {
  const session = setCondition('1:primary:Troops#0', { statuses: [], destroyed: true })(
    battle(machines, wolves),
  )
  const place = hh3SheetBattle(session, wolves, 'watch')
  expect(place?.writes).toBe(false)
  expect(hh3SheetMark(session, place, slot('grey-pack'))?.destroyed).toBe(true)
  // Grey Pack was mustered in this slot, so another unit there must not inherit its destroyed
  // mark.
  expect(hh3SheetMark(session, place, slot('line-squad'))).toBeUndefined()
})

test('destroyed units are moved into a group of their own at the end', () => {
  const groups: [string, number[]][] = [
    ['Command', [1]],
    ['Troops', [2, 3, 4]],
  ]
  // Command loses its only row and is dropped; rows 1 and 3 keep their order.
  expect(hh3SinkDestroyed(groups, (row) => row % 2 === 1)).toEqual([
    ['Troops', [2, 4]],
    ['Destroyed Units', [1, 3]],
  ])
  // Without destroyed rows, no empty last group is added.
  expect(hh3SinkDestroyed(groups, () => false)).toEqual(groups)
})
