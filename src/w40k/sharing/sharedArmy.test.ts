/*
 * Follows one Orks list through the whole exchange: it is converted into a shared army, written as
 * QR text, read back and turned into an opponent's roster. The army built at the top is shared by
 * most of the tests, which copy it with changes rather than alter it. The cases after the round
 * trip cover sparse armies, units known by name alone, game types that don't fit, and payloads
 * that must be refused.
 */
import { expect, test } from 'vitest'
import { getFactionData } from '@/w40k/data/registry'
import { sharedArmyToRoster } from '@/w40k/lists/armyAsList'
import { crusadeCard, crusadeForce, entry, list } from '@/w40k/lists/testing'
import { decodeArmy, decodeRoom, encodeArmy, encodeRoom, rosterToShared } from './sharedArmy'

const [sheet] = getFactionData('11e', 'orks')!.units
const comp = { counts: { Boy: 1 }, weapons: {} }
const card = crusadeCard({ honours: [{ points: 2 }, { points: 1 }], scars: ['Fatigued'] })
const army = rosterToShared(
  list(
    [
      entry('a', {
        unitId: sheet!.id,
        comp,
        wargear: [{ name: 'Klaw', points: 5 }],
        crusade: card,
        warlord: true,
      }),
    ],
    {
      unitOrder: [],
      crusade: crusadeForce(),
    },
  ),
  '',
)

test('a list can be converted into a shared army and back', () => {
  // The empty display name passed above becomes undefined, and the key itself has to be absent
  // from the result.
  expect('displayName' in army).toBe(false)
  expect(army).toMatchObject({
    app: 'quorvel',
    v: 1,
    listId: 'l',
    order: [],
    battleReady: true,
    crusade: { points: 2 },
  })
  // The roster's id comes from the army's name, not from `listId`: lower case, with the dash and
  // the exclamation mark gone.
  const roster = sharedArmyToRoster({ ...army, name: 'Iron Hands — Strike Force!' })
  expect(roster).toMatchObject({
    id: 'opp:iron hands strike force',
    unitOrder: [],
    units: [{ uid: 'a', comp, warlord: true }],
  })
})

test('an army with few details gets all fields that the app relies on', () => {
  const told = {
    app: 'quorvel',
    v: 1,
    name: 'Theirs',
    faction: 'orks',
    detachments: null,
    units: [{ name: 'Boyz' }],
  }
  // `detachments: null` counts as missing, so the default empty list replaces it. The unit has no
  // points and gets 0.
  expect(decodeArmy(JSON.stringify(told))).toEqual({
    ...told,
    factionName: '',
    points: 0,
    limit: 0,
    detachments: [],
    units: [{ name: 'Boyz', points: 0 }],
  })
})

test('a unit without an id finds its datasheet by its name', () => {
  const units = [sheet!.name.toUpperCase(), 'Nobody'].map((name) => ({ name, points: 5 }))
  // Without an edition, the conversion has to fall back to 11e before it can look up datasheets by
  // name.
  const { edition: _, ...undated } = { ...army, units }
  expect(sharedArmyToRoster(undated)).toMatchObject({
    edition: '11e',
    units: [
      { uid: 'opp-0', unitId: sheet!.id },
      { uid: 'opp-1', unitId: '' },
    ],
  })
})

test.each([
  [{ gameType: 'kotc' as const }, 'kotc'],
  [{ gameType: 'kotc' as const, edition: '10e' as const }, undefined],
  [{ gameType: 'combat-patrol' as const, patrolId: 'box' }, 'combat-patrol'],
  [{ gameType: 'combat-patrol' as const }, undefined],
])('an army with %j keeps its game type only if its edition and box support it', (more, gameType) => {
  expect(sharedArmyToRoster({ ...army, ...more }).gameType).toBe(gameType)
})

test('the QR code leaves out loadouts and Crusade cards, and is rejected if any known field is invalid', () => {
  const text = encodeArmy(army)
  expect(text).not.toMatch(/Klaw|Boy|honours/)
  expect(decodeArmy(text)).toEqual(JSON.parse(text))
  const changed = (more: object) => decodeArmy(JSON.stringify({ ...JSON.parse(text), ...more }))
  // An unknown field such as `news` does no harm, so a payload may carry more than this reader
  // knows.
  expect(changed({ news: 1, crusade: { points: 2 } })).not.toBeNull()
  for (const bad of [
    { v: '1' },
    { faction: 3 },
    { points: 'many' },
    { units: [null] },
    { detachments: [1] },
    { units: [{ name: 'x', points: 1, tierIndex: -1 }] },
  ]) {
    expect(changed(bad)).toBeNull()
  }
  // A room code has no version and an army has no `room`, so neither reader accepts the other's
  // payload.
  expect([
    decodeArmy('{'),
    decodeArmy(encodeRoom('AB')),
    decodeRoom(text),
    decodeRoom(encodeRoom('ab')),
  ]).toEqual([null, null, null, 'ab'])
})
