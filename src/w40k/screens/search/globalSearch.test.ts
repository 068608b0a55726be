import { expect, onTestFinished, test } from 'vitest'
import { contentKey, installContent, installLateTexts } from '@/i18n/content'
import { installCatalog } from '@/i18n/tr'
import { packedDataFile } from '@/w40k/data/packedFactions'
import type { Datasheet, Detachment, Faction } from '@/w40k/data/records'
import { getEditionFactions } from '@/w40k/data/registry'
import { datasheet } from '@/w40k/data/testing'
import { createSearchIndex, type SearchHit } from './globalSearch'
import { readSearchIndex } from './searchIndex'

const faction = (id: string, units: Datasheet[], detachments: Detachment[] = []): Faction => ({
  id,
  name: id,
  edition: '11e',
  hasDatasheets: true,
  units,
  detachments,
})

function globalSearch(factions: readonly Faction[], query: string) {
  const search = createSearchIndex('11e')
  for (const faction of factions) search.add(faction)
  return search.find(query)
}

const ability = (name: string, description: string) => ({ name, description }) as Datasheet['abilities'][0]
const brief = (hits: SearchHit<{ name: string }>[]) =>
  hits.map(
    ({ item, rank, reasons }) => `${rank} ${item.name}${reasons.length ? ` (${reasons.join(' · ')})` : ''}`,
  )

const units = [
  datasheet('Tomb Marshal', { keywords: ['Infantry'] }),
  datasheet('Marauders', { keywords: ['Fly', 'Infantry'] }),
  datasheet('Nightmare', { keywords: ['Canoptek', 'Fly'] }),
  datasheet('T’au Scout', { keywords: ['Marked One'], legacyNames: ['Pathfinder'] }),
  datasheet('Walker', {
    role: 'Marine',
    abilities: [ability('Markerlight', 'marks')],
    keywords: ['Summary'],
  }),
  datasheet('Marked Preview', { codexPreview: 'Codex' }),
]

test.each([
  ['mar', ['0 Marauders', '1 Tomb Marshal', '2 Nightmare', '3 T’au Scout (Marked One)']],
  ['canoptek, fly', ['3 Nightmare (Canoptek · Fly)']],
  ['Fly;CANOPTEK', ['3 Nightmare (Fly · Canoptek)']],
  ['marauders, fly', ['3 Marauders (Fly)']],
  ['tau', ['0 T’au Scout']],
  ['tomb marshals', ['2 Tomb Marshal']],
  ['pathf', ['2 T’au Scout (Pathfinder counts as this)']],
  ['markerlight', []],
  ['a, b', []],
])('a search for "%s" finds the matching units, best matches first', (query, found) => {
  expect(brief(globalSearch([faction('one', units)], query).units)).toEqual(found)
})

test('a keyword is found even if the search includes the value printed on a card, as in “Melta 2”', () => {
  const found = (query: string) => globalSearch([], query).coreRules.map(({ item }) => item.title)
  expect(['[MELTA 2]', 'Sustained Hits D3', 'Sustained Hits W3', 'Anti-Infantry 4+'].map(found)).toEqual([
    ['Melta {X}'],
    ['Sustained Hits {X}'],
    ['Sustained Hits {X}'],
    ['Anti-{KW} {Y}'],
  ])
})

test('results don’t depend on earlier searches', () => {
  const search = createSearchIndex('11e')
  search.add(faction('one', units))
  for (const query of ['ly', 'fly', 'fl', 'fly', 'fly, can', 'can', 'ma', 'mar', 'marked', 'ark', 'mark'])
    expect(search.find(query), query).toEqual(globalSearch([faction('one', units)], query))
})

test('a name is found in the reader’s language as soon as its translation has loaded', () => {
  installCatalog('de', new Map())
  onTestFinished(() => {
    installCatalog('en', new Map())
    installContent(null)
  })
  const army = faction('a', [datasheet('Nightmare')])
  const found = () => brief(globalSearch([army], 'nachtmahr').units)
  expect(found()).toEqual([])
  installLateTexts(() => installContent({ t: { [contentKey('Nightmare')]: 'Nachtmahr' } }))
  expect(found()).toEqual(['2 Nightmare'])
})

test('equally good results are sorted alphabetically, regardless of accents and capitals', () => {
  const names = ['Brute', 'Brôkhyr', 'brood', 'Bro’ad', 'Bracer']
  const found = globalSearch(
    [
      faction(
        'one',
        names.map((name) => datasheet(name)),
      ),
    ],
    'br',
  ).units
  expect(found.map(({ item }) => item.name)).toEqual(['Bracer', 'Bro’ad', 'Brôkhyr', 'brood', 'Brute'])
})

test('rules are found by their texts, except those of boxed forces and upcoming books', () => {
  const detachment = (name: string, more: Partial<Detachment> = {}): Detachment => ({
    name,
    rules: [{ name: 'Old Oath', description: 'Units may advance and zap.' }],
    stratagems: [{ name: 'Zap!', cost: 1, category: '', when: '', target: '', effect: name }],
    enhancements: [{ name: 'Coil', text: 'Lets the bearer zap.' }],
    upgrades: [{ name: 'Zapper' }],
    ...more,
  })
  const own = [detachment('Host'), detachment('Box', { combatPatrol: 'b' })]
  const results = globalSearch(
    [faction('one', [], [...own, detachment('Next', { codexPreview: 'Codex' })])],
    'zap',
  )
  expect(brief(results.detachments)).toEqual(['3 Host (Old Oath)'])
  expect(results.stratagems.map(({ item }) => item.detachment)).toEqual(['Host'])
  expect(brief(results.enhancements)).toEqual(['0 Zapper', '3 Coil'])
})

test('a datasheet that several armies have is a single hit, which names all of them', () => {
  const raiders = globalSearch(getEditionFactions('11e'), 'land raider').units
  const [first] = raiders
  expect(first?.item.name).toBe('Land Raider')
  expect(first?.armies).toHaveLength(7)
  expect(new Set(raiders.map(({ item }) => item.name)).size).toBe(raiders.length)
})

test('the index that comes with the app finds the same as the full data of all armies', () => {
  const index = readSearchIndex(packedDataFile('search')[0]!)
  const found = (factions: readonly Faction[], query: string) =>
    (Object.values(globalSearch(factions, query)) as SearchHit<{ name?: string }>[][]).flatMap((hits) =>
      hits.map(({ item, armies, rank, reasons }) => [item.name, armies.map(({ id }) => id), rank, reasons]),
    )
  for (const query of ['la', 'canoptek, fly', 'wound roll'])
    expect(found(index, query), query).toEqual(found(getEditionFactions('11e'), query))
})
