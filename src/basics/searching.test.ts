/*
 * Checks both ways of matching: a normalised query found inside the searchable form of a text, and
 * plurals that match whole words of a name.
 */
import { expect, test } from 'vitest'
import { nameMatches, normalizeSearch, searchable } from './searching'

test.each([
  ['Tech-Priest Dominus', ['tech priest', 'tech-priest', 'Techpriest', 'priest dom']],
  ['Assault Intercessors with Jump Packs', ['jump-pack', 'jump pack']],
  ['Foetid Bloat‑drone', ['bloat drone', 'bloat-drone', 'bloatdrone']],
  ['Fall-back Moves', ['fall back', 'fallback']],
  ['Escouade de Sœurs de Bataille', ['soeurs de bataille', 'sœur']],
  ['Zasłona, groß', ['zaslona', 'gross']],
])('"%s" is found however its hyphens and letters are typed', (text, queries) => {
  for (const query of queries) expect(searchable(text)).toContain(normalizeSearch(query))
})

// "mars" loses its "s", but "mar" isn't a whole word of "marauders". "then" is too short to lose
// its "en", or it would find "the".
test.each([
  ['Eradicator Squad with Melta Rifles', ['eradicators'], ['rifle squads']],
  ['Land Raider Crusader', ['land raiders', 'raiders', 'raid'], ['raids', 'lands raiders']],
  ['Marauders', ['marauder'], ['mars']],
  ['Terminator Squad', ['terminatore', 'terminatoren', 'terminatorz', 'terminatorzy'], ['terminatorin']],
  ['Court of the Archon', ['archons'], ['then']],
])('"%s" is found by the plurals that players use', (name, queries, others) => {
  const answers = (query: string) => nameMatches(searchable(name), query)
  // Filtering keeps the order, so this passes only if each query matches and none of the others
  // does.
  expect([...queries, ...others].filter(answers)).toEqual(queries)
})
