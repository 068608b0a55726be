import { expect, test } from 'vitest'
import { normalizeSearch, searchable } from './searching'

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
