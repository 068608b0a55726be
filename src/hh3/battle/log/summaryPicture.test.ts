/*
 * Checks the picture through the height and texts it returns: the total height for several kinds
 * of record, then the words at exact coordinates. Each case lays a few fields over one base
 * record. The expected numbers are sums of fixed spacings, so a change to the layout changes them
 * too.
 */
import { expect, test } from 'vitest'
import type { HH3BattleRecord, HH3RecordUnit } from '../records'
import { hh3SummaryPicture } from './summaryPicture'

const RECORD: HH3BattleRecord = {
  id: 'x',
  createdAt: '',
  date: '2026-05-01',
  pointsLimit: 3000,
  missionId: 'm',
  vp: [14, 9],
  mySide: 0,
  myForceName: 'A'.repeat(60),
  theirForceName: '',
  completed: true,
}
const units = (count: number): HH3RecordUnit[] =>
  Array.from({ length: count }, (_, at) => ({
    name: `U${at}`,
    points: 1,
    factionId: 'f',
    unitId: 'u',
    destroyed: true,
  }))

// For 9 and 20 units, the longer list takes 15 lines of 21, which is 315. With 26 before the
// lists, 46 above the names and 10 below, that adds 397 to the 488 of a game with a first turn:
// 885.
test.each<[string, Partial<HH3BattleRecord>, number]>([
  ['logged by hand', { logged: true }, 434],
  ['logged by hand, with a first turn', { logged: true, firstTurn: 'me' }, 488],
  ['without recorded armies', {}, 486],
  ['of 9 and 20 units', { firstTurn: 'them', armies: [units(9), units(20)] }, 885],
  ['of 14 and 14 units', { armies: [units(14), units(14)] }, 810],
  ['with empty armies', { firstTurn: 'me', armies: [[], []] }, 591],
])('the picture of a game %s is as high as its content needs', (_, fields, height) => {
  expect(hh3SummaryPicture({ ...RECORD, ...fields }, { mission: 'M' }).height).toBe(height)
})

test('each side has its own points and units, and long names are cut to fit their half', () => {
  // With `mySide` 1, the second entries of `vp` and `armies` belong on the left.
  const record: HH3BattleRecord = { ...RECORD, mySide: 1, vp: [4, 7], armies: [units(20), units(1)] }
  const { texts } = hh3SummaryPicture(record, { mission: 'M' })
  const at = (x: number, y: number) => texts.find((text) => text.x === x && text.y === y)?.text
  expect([at(40, 272), at(720, 272), at(380, 150)]).toEqual(['7', '4', 'VICTORY'])
  expect(at(40, 196)).toMatch(/^A{10,40}…$/)
  expect(at(720, 196)).toBe('Opponent')
  expect(at(40, 434)).toBe('1 unit · 1 destroyed')
  expect(texts.some(({ text }) => text === 'and 6 more')).toBe(true)
  expect(at(40, 458)).toBe('U0 (destroyed)')
})

test('a damaged record still gives a picture', () => {
  const { vp: _, ...damaged } = RECORD
  expect(hh3SummaryPicture(damaged, { mission: 'M' }).texts.map(({ text }) => text)).toContain('DRAW')
})
