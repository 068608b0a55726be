/*
 * Runs the King of the Colosseum checks on small armies from a stub faction and compares the ids
 * of the issues in the order in which they come out. Units go by the names of their datasheets, so
 * an id such as `kotc-toughness-Tank` shows which unit it is about. The last tests cover the marks
 * for adding units and the names of battle sizes.
 */
import { expect, test } from 'vitest'
import type { DatasheetAbility } from '@/w40k/data/records'
import { model, unit } from '@/w40k/data/testing'
import type { Roster, RosterUnit } from '../records'
import { army, sheet, stubFaction } from '../rules/testing'
import { isKotcSizeName } from './kotc'
import { kotcAddBar } from './kotcAddBar'
import { kotcIssues } from './kotcIssues'

const tough = (name: string, T: string, keywords: string[] = [], abilities: DatasheetAbility[] = []) =>
  sheet(name, keywords, {
    pricing: [{ models: 1, points: 50 }],
    statlines: [{ label: name, M: '6"', T, Sv: '3+', W: '1', Ld: '6+', OC: '1', base: '' }],
    composition: unit([model(name, [], { fill: true })]),
    abilities,
  })
const ironSkin = (n: number) => [
  {
    name: 'Iron Skin',
    description: `While this model leads a unit, add ${n} to the Toughness characteristic of models in that unit.`,
  },
]

// Walker and Transport are exactly at the highest Toughness of 9, Tank is above it and Skimmer
// just below. Walker's `9*` has to be read as 9.
stubFaction('space-marines', {
  units: [
    tough('Captain', '4', ['Infantry', 'Character']),
    tough('Chaplain', '4', ['Infantry', 'Character']),
    tough('Squad', '4', ['Infantry']),
    tough('Walker', '9*'),
    tough('Transport', '9'),
    tough('Skimmer', '8'),
    tough('Armourer', '4', ['Character'], ironSkin(1)),
    tough('Smith', '4', ['Character'], ironSkin(2)),
    tough('Tank', '10'),
    tough('Hero', '4', ['Epic Hero', 'Character', 'Infantry']),
  ],
})

const kotc = (units: (string | Partial<RosterUnit>)[], more: Partial<Roster> = {}) =>
  army(units, { gameType: 'kotc', ...more })
const ids = (list: Roster) => kotcIssues(list).map((issue) => issue.id)
/**
 * With only one Squad there would be two Infantry units but just one that isn't a Character, which
 * brings the `kotc-infantry-strict` warning.
 */
const legal = ['Captain', 'Squad', { uid: 'two', unitId: 'Squad' }]

test('a legal list has no errors, and a list of another edition isn’t checked', () => {
  expect(ids(kotc(legal))).toEqual([])
  expect(ids(kotc(['Hero'], { edition: '10e' }))).toEqual([])
})

// The empty list gets no complaint about a missing Character or Infantry, because those checks are
// skipped without units. A Leader and its unit are one Infantry unit, so that list has 1 of 2.
// Captain and Chaplain make 2, but neither counts for the stricter reading.
test.each<[string, Roster, string[]]>([
  ['an empty list with two detachments', kotc([], { detachmentNames: ['A', 'B'] }), ['kotc-detachments']],
  ['an Epic Hero', kotc([...legal, 'Hero']), ['kotc-epic-hero']],
  ['a unit above the highest Toughness', kotc([...legal, 'Tank']), ['kotc-toughness-Tank']],
  ['two units at the highest Toughness', kotc([...legal, 'Walker', 'Transport']), ['kotc-toughness-units']],
  [
    'only an Epic Hero to be the Warlord',
    kotc(['Hero', 'Squad']),
    ['kotc-epic-hero', 'kotc-character', 'kotc-infantry-strict'],
  ],
  [
    'a Leader with the unit it leads',
    kotc([{ uid: 'Captain', attachedToUid: 'Squad' }, 'Squad']),
    ['kotc-infantry'],
  ],
  ['two Characters as the Infantry', kotc(['Captain', 'Chaplain']), ['kotc-infantry-strict']],
])('the King of the Colosseum checks find what is wrong: %s', (_, list, found) => {
  expect(ids(list)).toEqual(found)
})

test('a unit that its leader raises above the Toughness limit is reported', () => {
  // Skimmer starts at Toughness 8. Armourer brings it to 9, which passes while nothing else is at
  // 9; Smith brings it to 10, which is reported as built too high. With Walker also at 9, the
  // raised Skimmer is reported as a possible second unit.
  const raisedBy = (leader: string, ...more: string[]) =>
    kotcIssues(kotc([...legal, { uid: leader, attachedToUid: 'Skimmer' }, 'Skimmer', ...more])).map(
      ({ id, message, detail }) => [id, `${message} ${detail}`],
    )
  expect(raisedBy('Armourer')).toEqual([])
  expect(raisedBy('Smith')).toEqual([
    ['kotc-toughness-built-Skimmer', expect.stringContaining('Raised from 8 by Iron Skin while')],
  ])
  expect(raisedBy('Armourer', 'Walker')).toEqual([
    ['kotc-toughness-raised-Skimmer', expect.stringContaining('Walker already counts')],
  ])
})

test('the details of errors name all selected detachments, and say that allies count too', () => {
  const list = kotc([...legal, 'Walker', { uid: 'Transport', alliedFactionId: 'space-marines' }], {
    detachmentNames: ['A', 'B', 'C'],
  })
  // This relies on the order of the checks: detachments come before Toughness, and the list has no
  // Epic Hero, whose error would stand between them.
  const [detachments, toughness] = kotcIssues(list)
  expect(detachments?.detail).toContain('A & B & C are all selected.')
  expect(toughness?.detail).toMatch(/counts\. Allied units count too\.$/)
})

test('the screen for adding units marks those that the format doesn’t allow', () => {
  const list = kotc(['Walker'])
  // Walker has taken the single place at Toughness 9, so the datasheet is at its maximum but not
  // barred for good.
  expect(kotcAddBar(list, tough('Other', '9'))).toEqual({ atMax: true, label: 'T9 unit taken' })
  expect(kotcAddBar(list, tough('Tank', '10'))).toMatchObject({ barred: true })
  expect(kotcAddBar(list, tough('Hero', '4', ['Epic Hero']))).toMatchObject({ barred: true })
  expect(kotcAddBar(kotc([]), tough('Other', '9'))).toBeUndefined()
})

test('a battle size is recognised as King of the Colosseum if its name begins with those words or with the word “KotC”', () => {
  const names = [' KOTC (600 points)', 'King of the Colosseum', 'kotcha', undefined]
  expect(names.map(isKotcSizeName)).toEqual([true, true, false, false])
})
