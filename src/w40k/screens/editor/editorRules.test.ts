import { expect, test } from 'vitest'
import type { Detachment } from '@/w40k/data/records'
import type { Roster } from '@/w40k/lists/records'
import { army, sheet, stubFaction } from '@/w40k/lists/rules/testing'
import { detachmentRows } from './detachmentRows'
import { type GameSizeDraft, gameSizeChanges, gameSizeDraftOf } from './gameSizeDraft'

const book: Detachment[] = [
  { name: 'Armour', dp: 2, tag: 'Wagons' },
  { name: 'Column', dp: 1, tag: 'Wagons' },
  { name: 'Assault', dp: 2 },
  { name: 'Siege', dp: 3, codexPreview: 'Codex 2027' },
]
const marksOf = (selected: string[], more: { openPlay?: boolean; single?: boolean } = {}) =>
  detachmentRows(book, { selected, dpLimit: 3, single: false, openPlay: false, ...more }).map(
    ({ chosen, barredBy, clashes }) => (clashes ? 'clash' : chosen ? 'chosen' : (barredBy ?? 'open')),
  )

test.each<[string, string[], string[]]>([
  ['any detachment can be picked first, whatever it costs', marksOf([]), ['open', 'open', 'open', 'open']],
  [
    'a shared tag is given as the reason before the points are',
    marksOf(['Armour']),
    ['chosen', 'tag', 'points', 'points'],
  ],
  [
    'two with the same tag are both marked',
    marksOf(['Armour', 'Column']),
    ['clash', 'clash', 'points', 'points'],
  ],
  ['Open Play bars nothing', marksOf(['Armour'], { openPlay: true }), ['chosen', 'open', 'open', 'open']],
  [
    'if only one is allowed, all others can still replace it',
    marksOf(['Armour'], { single: true }),
    ['chosen', 'open', 'open', 'open'],
  ],
])('detachments are marked as chosen, barred or clashing: %s', (_, marks, expected) => {
  expect(marks).toEqual(expected)
})

const leaderless = army(['Captain', { uid: 'Squad', points: 1400 }], { pointsLimit: 1400 })
stubFaction('space-marines', {
  units: [
    sheet('Captain', ['Character']),
    sheet('Squad', ['Infantry'], { pricing: [{ models: 5, points: 1400 }] }),
  ],
})

const change = (roster: Roster, fields: Partial<GameSizeDraft>) => {
  const { size, openPlay, newErrors } = gameSizeChanges(roster, { ...gameSizeDraftOf(roster), ...fields })
  return [size, openPlay, newErrors.map(({ id }) => id)]
}

test.each<[string, unknown[], unknown[]]>([
  ['without a choice, nothing changes', change(leaderless, {}), [false, false, []]],
  [
    'errors that the list already has aren’t reported',
    change(leaderless, { points: 1000 }),
    [true, false, []],
  ],
  [
    'the list has too many points for a smaller size',
    change({ ...leaderless, pointsLimit: 2000 }, { points: 1000 }),
    [true, false, ['points-over']],
  ],
  [
    'in Open Play, too many points are no error',
    change({ ...leaderless, pointsLimit: 2000 }, { points: 1000, openPlay: true }),
    [true, true, []],
  ],
  [
    'the Colosseum ends Open Play',
    change({ ...leaderless, openPlay: true }, { gameType: 'kotc' }).slice(0, 2),
    [true, true],
  ],
])('the game size dialog shows what the chosen changes would do to the list: %s', (_, changes, expected) => {
  expect(changes).toEqual(expected)
})
