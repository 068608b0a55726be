/*
 * Checks which sections a datasheet shows in different situations, and what it says about attached
 * characters and units created in battle. Most cases use `sheet`, which builds a `ShownDatasheet`
 * from real game data and the shared `LIST`. Cases about ownership or an opponent override single
 * fields of that result. The last test builds its own list and sheet, because it needs battle
 * access that `sheet` doesn't give.
 */
import { expect, test } from 'vitest'
import { SHEET_SECTIONS_40K } from '@/ui/arrange/sheetLayout'
import { getUnit } from '@/w40k/data/registry'
import { spawnedView } from '@/w40k/datasheets/derived/spawned'
import { deriveUnitView } from '@/w40k/datasheets/derived/unitView'
import { entry, list } from '@/w40k/lists/testing'
import { sectionsWithContent } from './sections'
import { attachedCharactersText, type ShownDatasheet, unitsCreatedBy } from './sheet'

const PLACE = { edition: '11e', factionId: 'space-marines' } as const

/**
 * Two characters are attached to squad "c", while "d" is a second Captain on its own. The same
 * datasheet can so be tested with and without a squad.
 */
const LIST = list(
  [
    entry('a', { unitId: 'captain', name: 'Captain', attachedToUid: 'c' }),
    entry('b', { unitId: 'lieutenant', name: 'Lieutenant', attachedToUid: 'c' }),
    entry('c', { unitId: 'intercessor-squad', name: 'Intercessor Squad' }),
    entry('d', { unitId: 'captain', name: 'Captain' }),
  ],
  { factionId: 'space-marines', detachmentNames: ['Gladius Task Force'] },
)

/**
 * Without a `uid` the sheet is as printed, with neither list nor list unit. With `reference` it is
 * that of a unit created during a battle.
 */
function sheet(id: string, uid?: string, reference = false): ShownDatasheet {
  const unit = getUnit('11e', 'space-marines', id)!
  const list = uid ? LIST : undefined
  const listUnit = LIST.units.find((entry) => entry.uid === uid)
  const view = reference
    ? spawnedView({ ...PLACE, data: unit })
    : deriveUnitView({ ...PLACE, unit, roster: list, rosterUnit: listUnit })
  const play = { side: 'me', list: undefined, reads: false, writes: false, own: false } as const
  return { ...PLACE, unit, list, listUnit, own: true, reference, play, view }
}

/**
 * `reads` hides the latest update, and `own: false` lets the threat range appear.
 */
const THEIRS = { side: 'opponent', list: undefined, reads: true, writes: true, own: false } as const

// Each row has a label, the sheet, sections that must be there besides the usual four, and
// sections that must not.
test.each<[string, ShownDatasheet, string[], string[]]>([
  ['a squad in the book', sheet('intercessor-squad'), ['points', 'options', 'weaponsByModel'], ['lead']],
  ['a vehicle of one size', sheet('land-raider'), ['options'], ['points', 'lead', 'weaponsByModel']],
  ['a character on its own', sheet('captain', 'd'), ['lead', 'forceRules', 'notes'], ['points', 'options']],
  ["another player's unit", { ...sheet('captain', 'd'), own: false }, ['lead'], ['notes']],
  ["the opponent's unit", { ...sheet('captain', 'd'), own: false, play: THEIRS }, ['threat'], ['update']],
  ['a character with its squad', sheet('captain', 'a'), ['weaponsByModel'], ['lead', 'leading', 'points']],
  [
    'a unit that is added during a battle',
    sheet('intercessor-squad', undefined, true),
    ['weapons'],
    ['points', 'options'],
  ],
])('a datasheet shows the sections that apply to %s', (_, shown, present, absent) => {
  const keys = sectionsWithContent(shown, SHEET_SECTIONS_40K).map(({ key }) => key)
  // Only membership is checked, not order. Sections in neither list may come or go without failing
  // the test.
  expect(keys).toEqual(expect.arrayContaining(['profile', 'weapons', 'abilities', 'keywords', ...present]))
  expect(keys.filter((key) => absent.includes(key))).toEqual([])
})

test('the datasheet of a squad names the characters that lead and support it', () => {
  // The sheet is opened from the squad's side, so both characters must be found through their
  // attachment to "c".
  expect(attachedCharactersText(sheet('intercessor-squad', 'c').view)).toBe(
    'Led by Captain · Lieutenant in support',
  )
})

test('new units that a squad can create are also offered on its leader’s sheet', () => {
  const horrors = list(
    [
      entry('lead', { unitId: 'changecaster', name: 'Changecaster', attachedToUid: 'pink' }),
      entry('pink', { unitId: 'pink-horrors', name: 'Pink Horrors' }),
    ],
    { factionId: 'chaos-daemons' },
  )
  const unit = getUnit('11e', 'chaos-daemons', 'changecaster')!
  const place = { edition: '11e', factionId: 'chaos-daemons', unit } as const
  const listUnit = horrors.units[0]!
  const view = deriveUnitView({ ...place, roster: horrors, rosterUnit: listUnit })
  // `unitsCreatedBy` returns nothing unless the access has both `own` and `writes` and the sheet
  // has a list.
  const play = { side: 'me', list: undefined, reads: true, writes: true, own: true } as const
  const opened: ShownDatasheet = {
    ...place,
    list: horrors,
    listUnit,
    own: true,
    reference: false,
    play,
    view,
  }
  const created = view.abilityRows.flatMap(({ name }) => unitsCreatedBy(opened, name))
  // The creator must be the squad "pink", even though the sheet is the leader's. A single pair
  // also shows that the unit isn't offered twice.
  expect(created.map(({ data, by }) => [data.name, by.ru?.uid])).toEqual([['Blue Horrors', 'pink']])
})
