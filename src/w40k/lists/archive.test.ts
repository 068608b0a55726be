/*
 * Checks how a list is turned into an archived record and back. The tests pin down the canonical
 * text and the hash used for the id, then which changes to a list alter that id. The last ones
 * restore a list from its record and compare it with the original, where prices may differ but the
 * units' other choices may not.
 */
import { expect, test } from 'vitest'
import { archiveRoster, canonicalForm, isSameList, sha256 } from './archive'
import { archivedListToRoster, archivedLoadouts } from './archivedRoster'
import { patrolBoxes } from './formats/patrolBoxes'
import { matchesBox, patrolRosterTx } from './formats/patrolLists'
import { rosterPoints, unitPointsInRoster } from './loadout/points'
import { entry, list } from './testing'

/**
 * The nine Boyz and one Nob become the 10 in the canonical text below. The shoota has a count of
 * 0, so only the choppa is archived.
 */
const boyz = entry('u', {
  unitId: 'gone-boyz',
  name: 'Boyz',
  points: 85,
  warlord: true,
  comp: { counts: { Boy: 9, Nob: 1 }, weapons: { Boy: { choppa: 9, shoota: 0 } } },
})

test('the id of an archived list is the hash of its canonical text, byte for byte', () => {
  const text = [
    'quorvel-list-v1',
    '11e',
    'orks',
    'War Horde',
    '',
    '85',
    'boyz~Boyz~~0~10~85~~~W~choppa',
  ].join('\n')
  const archived = archiveRoster(list([boyz], { detachmentNames: ['War Horde'] }), 85)
  // The expected text has `boyz` as the unit id, so the id is swapped after archiving and the text
  // is built anew from the changed units.
  const named = { ...archived, units: archived.units.map((unit) => ({ ...unit, unitId: 'boyz' })) }
  expect(canonicalForm(named)).toBe(text)
  expect(sha256(text)).toBe('a1c201bd2abb12a04fd416374da31b9471c1059f8666d7901c2c72b6484147f9')
  // This letter takes two bytes in UTF-8, so hashing character codes instead of encoded bytes
  // would fail here.
  expect(sha256('é')).toBe('4a99557e4033c3539de2eb65472017cad5f9557f7a0625a09f1c3f6e2ba69c4c')
})

test('a list is archived as Battle Ready unless its flag is false', () => {
  // A missing flag counts as true, and false is archived as undefined, not as false.
  const ready = (battleReady?: boolean) => archiveRoster(list([boyz], { battleReady }), 85).battleReady
  expect([ready(), ready(true), ready(false)]).toEqual([true, true, undefined])
})

test('the id of an archived list depends on its units, not on their order or the list’s name', () => {
  const zeal = entry('z', { unitId: '', name: 'Zeal', points: 5 })
  const aegis = entry('a', { unitId: '', name: 'aegis', points: 5 })
  const id = (units = [zeal, aegis], more = {}) => archiveRoster(list(units, more), 10).id
  // The order ignores case: by character codes, "Zeal" would come before "aegis".
  expect(archiveRoster(list([zeal, aegis]), 10).units.map((unit) => unit.name)).toEqual(['aegis', 'Zeal'])
  expect(id([aegis, zeal], { name: 'Other', pointsLimit: 1000, battleReady: true, factionName: 'x' })).toBe(
    id(),
  )
  // Even wargear that costs nothing changes the id.
  expect(id([zeal, { ...aegis, wargear: [{ name: 'Klaw', points: 0 }] }])).not.toBe(id())
})

test('an archived list can be shown again, and still matches its original if only prices have changed', () => {
  const roster = list([boyz], { detachmentNames: ['War Horde'] })
  const archived = archiveRoster(roster, rosterPoints(roster))
  const shown = archivedListToRoster(archived, { id: 'arc:1', name: 'Old', now: 'then' })
  expect(shown).toMatchObject({
    dpLimit: 0,
    pointsLimit: 2000,
    createdAt: 'then',
    units: [{ uid: 'arc-0', points: 85 }],
  })
  expect(archivedLoadouts(archived)).toEqual(new Map([['arc-0', ['choppa']]]))
  expect(isSameList(roster, archived)).toBe(true)
  const dearer = { ...boyz, points: 95 }
  expect(isSameList({ ...roster, units: [dearer] }, archived)).toBe(true)
  expect(isSameList({ ...roster, units: [{ ...dearer, warlord: false }] }, archived)).toBe(false)
  expect(unitPointsInRoster(roster, boyz)).toBe(85)
})

test('a Combat Patrol box is recognised again when it is restored from the archive', () => {
  // Every unit gets the same uid here, and restoring assigns new ones such as `arc-0`, so the box
  // has to be recognised without them.
  const roster = patrolRosterTx(list([]), patrolBoxes()[0]!, () => 'u')
  expect(matchesBox(archivedListToRoster(archiveRoster(roster, 0), { id: 'arc:1', name: 'Box' }))).toBe(true)
})
