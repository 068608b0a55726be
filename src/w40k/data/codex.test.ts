/*
 * Checks the codex rules with minimal stand-alone items that carry only the fields under test, one
 * for each way in which an item can stand to a new Codex.
 */
import { expect, test } from 'vitest'
import {
  codexBaseName,
  codexGameOf,
  codexViewLabel,
  factionKeywordLine,
  filterCodexView,
} from '@/w40k/data/codex'

const plain = { name: 'plain' }
/**
 * Both fields are set on purpose: `codexPreview` must win over `codexSupersededBy`, or this item
 * would drop out of the codex view.
 */
const preview = { name: 'preview', codexPreview: 'Book', codexSupersededBy: 'x' }
const superseded = { name: 'superseded', codexSupersededBy: 'x' }
const retired = { name: 'retired', codexRetiredBy: 'x' }

test.each([
  ['codex', ['plain', 'preview']],
  ['current', ['plain', 'superseded', 'retired']],
  ['all', ['plain', 'preview', 'superseded', 'retired']],
] as const)('the codex view "%s" shows only the datasheets that belong to it', (view, names) => {
  const shown = filterCodexView([plain, preview, superseded, retired], view)
  expect(shown.map((item) => item.name)).toEqual(names)
})

test('a datasheet from a Codex preview belongs to the new Codex, even if another datasheet supersedes it', () => {
  expect(codexGameOf(preview)).toBe('codex')
  expect(codexViewLabel([], undefined, [plain, preview])).toBe('Book')
})

test('“(Codex)” is removed only at the very end of a name', () => {
  expect(['A (Codex)', 'A (Codex) ', 'A(Codex)'].map(codexBaseName)).toEqual(['A', 'A (Codex) ', 'A(Codex)'])
})

// The Enhancement name has a leading space and odd capitals, so the test also covers the folded
// comparison. The Orks card lacks the replaced keyword and is granted nothing.
test('an Enhancement replaces a faction keyword only on datasheets that have it', () => {
  const card = { cardFactionKeywords: ['Heretic Astartes', 'World Eaters'] }
  expect(factionKeywordLine(card, ' disciple of KHORNE')).toEqual({
    keywords: ['Heretic Astartes', 'Blood Legions'],
    granted: ['Blood Legions'],
  })
  expect(factionKeywordLine({ cardFactionKeywords: ['Orks'] }, 'Disciple of Khorne').granted).toEqual([])
})
