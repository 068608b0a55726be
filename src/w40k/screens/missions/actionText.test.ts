/*
 * Checks how action texts are cut into labelled parts, first on small samples and then on the
 * app's real texts in six languages. A last test limits the time for a huge input. The catalogue
 * and content are global, so they are reset after each test.
 */
import { readFileSync } from 'node:fs'
import { afterEach, expect, test } from 'vitest'
import { installContent, tg } from '@/i18n/content'
import { installCatalog } from '@/i18n/tr'
import { measureCpuTime } from '@/platform/testing/measureCpuTime'
import primaryMissions from '@/w40k/data/primaryMissions.json'
import { SECONDARY_INFO } from '@/w40k/data/secondaryCards'
import { actionParts, actionsOf } from './actionText'

afterEach(() => {
  installCatalog('en', new Map())
  installContent(null)
})

/** Writes "STARTS: your turn." as "STARTS:|your turn.", to show where the label ends. */
const cut = (text: string) => actionParts(text).map(({ label, text }) => (label ? `${label}|${text}` : text))

// A digit or a small letter ends the search for a label, so "STEP 1:" and "Units:" remain plain
// text. The last label has 39 characters with its colon, over the limit of 32: the text is still
// split before it, but it isn't set apart as a label.
test.each([
  ['STARTS: your turn. UNITS: one unit.', ['STARTS:|your turn.', 'UNITS:|one unit.']],
  ['CLEANSE (Objective Action). STARTS: now', ['CLEANSE (Objective Action).', 'STARTS:|now']],
  ['OPPONENT’S TURN: x', ['OPPONENT’S TURN:|x']],
  ['DÉBUT\u00a0: x. UNITÉS : y', ['DÉBUT\u00a0:|x.', 'UNITÉS :|y']],
  ['EFFECT:', ['EFFECT:|']],
  ['STEP 1: x. Units: y', ['STEP 1: x. Units: y']],
  ['one objective; EFFECT: x', ['one objective; EFFECT: x']],
  ['x. A LABEL THAT IS FAR TOO LONG TO BE ONE: y', ['x.', 'A LABEL THAT IS FAR TOO LONG TO BE ONE: y']],
])('%j is split into its labelled parts', (text, parts) => {
  expect(cut(text)).toEqual(parts)
})

test('a mission’s action text is split into one action for each paragraph', () => {
  expect(actionsOf('One.\n \n\nTwo.\nTHREE: 3')).toEqual([
    [{ text: 'One.' }],
    [{ text: 'Two.' }],
    [{ label: 'THREE:', text: '3' }],
  ])
  // Missing and blank texts both give an empty list, not a list with an empty action.
  expect([actionsOf(), actionsOf(' \n ')]).toEqual([[], []])
})

const ACTIONS = [...(primaryMissions as { action?: string }[]), ...Object.values(SECONDARY_INFO)].flatMap(
  ({ action }) => action ?? [],
)
/**
 * Cutting drops the blanks between parts, so texts are compared without any whitespace.
 */
const letters = (text: string) => text.replace(/\s/g, '')

test.each(['en', 'de', 'fr', 'es', 'it', 'pl'] as const)(
  'splitting an action’s text loses no words: %s',
  (language) => {
    // The texts are English already, so only the other languages need their content installed. The
    // path is relative, so the tests must run from the project's root.
    if (language !== 'en') {
      installCatalog(language, new Map())
      installContent(JSON.parse(readFileSync(`server/files/i18n/${language}.json`, 'utf8')))
    }
    for (const text of ACTIONS.map(tg)) {
      const parts = actionsOf(text).flat()
      expect(letters(parts.map(({ label = '', text }) => label + text).join(''))).toBe(letters(text))
      // Each real text must yield at least three labels. Without this, a text left whole would
      // pass the check above.
      expect(parts.filter(({ label }) => label).length).toBeGreaterThan(2)
    }
  },
)

test('a very long action text is parsed within 3 seconds', () => {
  // Strains each loop of the parser: a long run of capitals, 200,000 blanks after a full stop,
  // 200,000 characters that could be a label but never reach a colon, and 50,000 full stops each
  // followed by a capital.
  const text = `${'A'.repeat(200_000)}.${' '.repeat(200_000)}${'A B '.repeat(50_000)}${'. A'.repeat(50_000)}`
  expect(measureCpuTime(() => actionParts(text))).toBeLessThan(3000)
})
