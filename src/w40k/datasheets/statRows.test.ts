/*
 * Checks the text summary of a unit's characteristics, for a bare datasheet and for a unit in a
 * list. `guard` builds small datasheets, which are registered under a stubbed faction before the
 * tests run. `rowsOf` takes a list's units through the same derivation as a datasheet in that list
 * and splits the summary into rows, from which `savesIn` picks the saves.
 */
import { expect, test } from 'vitest'
import { contentKey, installContent } from '@/i18n/content'
import { installCatalog } from '@/i18n/tr'
import type { Datasheet, ModelProfile } from '@/w40k/data/records'
import { model, unit } from '@/w40k/data/testing'
import type { RosterUnit } from '@/w40k/lists/records'
import { army, sheet, stubFaction } from '@/w40k/lists/rules/testing'
import { crusadeCard } from '@/w40k/lists/testing'
import { profileInList } from './derived/unitViewInList'
import { asPrinted, unitStatSummary } from './statRows'

const stats = (label: string, W = '2'): ModelProfile => ({
  label,
  M: '6"',
  T: '4',
  Sv: '3+',
  W,
  Ld: '6+',
  OC: '1',
  base: '',
})
/**
 * Fields in `more` replace the defaults whole: passing `abilities` drops the 4+ save. The price is
 * for three models, which is why the Boots case below splits into 1 and 2.
 */
const guard = (name: string, more: Partial<Datasheet> = {}) =>
  sheet(name, [], {
    statlines: [stats(name)],
    composition: unit([model(name, [], { fill: true })]),
    pricing: [{ models: 3, points: 100 }],
    abilities: [{ name: 'Invulnerable Save', description: '4+' }],
    ...more,
  })
/**
 * Each datasheet is named after its own save text, so the Crusade test can pick it by that name.
 */
const armoured = ['6+', '4+', '5+ against ranged attacks.'].map((description) =>
  guard(description, { abilities: [{ name: 'Invulnerable Save', description }] }),
)
stubFaction('space-marines', {
  units: [guard('Guard'), ...armoured],
  detachments: [{ name: 'D', enhancements: [{ name: 'Boots', statMods: [{ statDelta: { M: 2 } }] }] }],
})

/** The rows of the first unit of an army. */
function rowsOf(units: Partial<RosterUnit>[], factionId = 'space-marines', fallen: string[] = []): string[] {
  // The uid defaults to the unit id, which lets `imagifier` attach to the squad by its unit id. A
  // uid given in `fields` wins because it is spread later.
  const roster = army(
    units.map((fields) => ({ uid: fields.unitId ?? '', ...fields })),
    { factionId, detachmentNames: ['D'] },
  )
  return unitStatSummary(profileInList(roster, roster.units[0]!, new Set(fallen))!).split('\n')
}
const savesIn = (row: string) => row.split(' · ').filter((part) => /^(?:INV|FNP)/.test(part))

test('the summary shows the number of models only if there are several profiles', () => {
  const line = 'T4 · SV 3+ · W2 · INV 4+ · LD 6+ · OC 1'
  expect(unitStatSummary(asPrinted(guard('Guard')))).toBe(`M6" · ${line}`)
  // The Enhancement changes one of the three models: 6" + 2 gives 8" with a glyph, and the other
  // two keep a row of their own.
  expect(rowsOf([{ uid: 'Guard', enhancementName: 'Boots' }])).toEqual([
    `1× M8"▲ · ${line}`,
    `2× M6" · ${line}`,
  ])
})

const sisters = { unitId: 'battle-sisters-squad', attachedToUid: undefined }
const imagifier = { unitId: 'imagifier', attachedToUid: sisters.unitId }
const surplice = { unitId: 'canoness', enhancementName: 'Iron Surplice of Saint Istalela' }

test.each<[string, string, Partial<RosterUnit>[], string[], string[][]]>([
  ['of single models', 'astra-militarum', [{ unitId: 'gaunts-ghosts' }], [], [['INV 5+'], []]],
  ['of wargear', 'aeldari', [{ unitId: 'wraithknight' }], [], [['INV 4+']]],
  ['of an attached character', 'adepta-sororitas', [sisters, imagifier], [], [['INV 4+']]],
  [
    'without an attached character that was destroyed',
    'adepta-sororitas',
    [sisters, imagifier],
    ['imagifier'],
    [['INV 6+']],
  ],
  ['of an Enhancement', 'adepta-sororitas', [surplice], [], [['INV 4+', 'FNP 5+']]],
])('the summary shows the same saves as the datasheet: %s', (_, factionId, units, fallen, saves) => {
  const rows = rowsOf(units, factionId, fallen)
  expect(rows.map(savesIn)).toEqual(saves)
})

test('the summary shows the saves of a Crusade’s honours if they are better', () => {
  const crusade = crusadeCard({ honours: [{ name: 'Blessed Hull' }, { name: 'Bio-acid Burns' }] })
  // The 6+ improves to 5+, the 4+ stays because it is better, and the save against ranged attacks
  // ends as a plain 5+.
  expect(armoured.flatMap(({ name }) => rowsOf([{ uid: name, crusade }]).map(savesIn))).toEqual([
    ['INV 5+', 'FNP 5+'],
    ['INV 4+', 'FNP 5+'],
    ['INV 5+', 'FNP 5+'],
  ])
})

test('a profile in the summary is headed by its model’s name in the reader’s language', () => {
  installCatalog('es', new Map())
  installContent({ t: { [contentKey('Guard')]: 'Guardia' } })
  // The different W keeps the two profiles from merging; a single row would have no heading to
  // test.
  const squad = guard('Guard', { statlines: [stats('Guard'), stats('Hero', '4')] })
  const heads = unitStatSummary(asPrinted(squad)).split('\n')
  // The texts are reset before the assertion, so a failure can't leave Spanish behind for later
  // tests.
  installCatalog('en', new Map())
  installContent(null)
  expect(heads.map((head) => head.split(' · ')[0])).toEqual(['Guardia', 'Hero'])
})
