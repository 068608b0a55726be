import { afterEach, expect, test } from 'vitest'
import { normalizeSearch } from '@/basics/searching'
import { installContent } from '@/i18n/content'
import { installCatalog } from '@/i18n/tr'
import { CORE_RULES_SECTIONS } from '@/w40k/data/coreRules'
import { buildPack } from '../../../../tools/i18n/packs'
import { INDEX_ENTRIES, searchTextOfRule } from './indexEntries'
import { RULE_ALIASES } from './ruleAliases'

afterEach(() => {
  installCatalog('en', new Map())
  installContent(null)
})

const find = (query: string) =>
  INDEX_ENTRIES.filter((row) => searchTextOfRule(row).includes(normalizeSearch(query))).map(
    ({ entry }) => entry.ref,
  )

test('the index is complete, and all search words belong to sections that exist', () => {
  const refs = CORE_RULES_SECTIONS.flatMap(({ entries }) => entries.map(({ ref }) => ref))
  expect([CORE_RULES_SECTIONS.length, refs.length, new Set(refs).size]).toEqual([24, 151, 151])
  expect(Object.keys(RULE_ALIASES).filter((ref) => !refs.includes(ref))).toEqual([])
  const pages = CORE_RULES_SECTIONS.flatMap(({ entries }) =>
    entries.flatMap(({ ref, page }) => (page ? [`${ref} ${page}`] : [])),
  )
  expect(pages).toEqual(['01.01 8', '08.00 9', '08.02 30', '15.09 57', '24.38 85'])
})

test.each([
  ['0802', ['08.02']],
  ['01.01', ['01.01']],
  ['Feel no pain', ['24.12']],
  ['fall back', ['09.07']],
  ['fallback', ['09.07']],
  ['overwatch', ['15.09']],
  ['shoot back', ['15.09']],
  ['deep strike denied', ['20.04']],
  ['placing', ['13.01', '20.01']],
  ['set up later', ['20.03']],
])('a search of the rules index for "%s" finds %j', (query, refs) => {
  expect(find(query)).toEqual(refs)
})

test('a search for a chapter’s title finds all of its rules, and a search for a rule’s title finds that rule', () => {
  const fight = find('fight')
  const chapter = CORE_RULES_SECTIONS[11]!.entries.map(({ ref }) => ref)
  expect(fight).toEqual(expect.arrayContaining([...chapter, '23.04', '24.13']))
  expect(find('deploy')).toEqual(expect.arrayContaining(['03.02', '23.01']))
  expect(find('cover')).toEqual(expect.arrayContaining(['13.08', '24.18']))
})

test('a German player finds a rule by its German or its English name', () => {
  installCatalog('de', new Map())
  const printed = { 'Fall-back Move': 'Rückzugsbewegung' }
  installContent(buildPack('de', { factions: {}, keywords: {}, rules: {} }, [], [], printed))
  expect([find('rückzug'), find('fall-back move')]).toEqual([['09.07'], ['09.07']])
})
