/*
 * Tests the printed reference through the HTML text that it returns, by counting markup and by
 * cutting the document at its `h3` titles. The tests of a large force and of gambits use the
 * server's real data file, while those of missing units and of powers use the small `TEST_PACK`.
 * The helpers search for exact tags and class names, so a change to that markup has to be made
 * here too.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { REFERENCE_LAYOUTS } from '@/paper/referenceLayouts'
import { bigForce } from '../../../../tools/benchmarks/bigForce'
import type { HH3Data } from '../../data/records'
import { addDetachment } from '../../lists/detachments'
import { newHH3Roster, unitOfFill } from '../../lists/force'
import { testForce, withUnits } from '../../testing/forces'
import { TEST_PACK } from '../../testing/pack'
import { hh3ReferenceHtml } from './battleReference'
import { glossaryName } from './rules'

const COLOURS = { accent: '#112233', accentBright: '#445566' }
/**
 * Splitting gives one piece more than there are matches: "banana" split at "an" has 3 pieces, so
 * the count is 2.
 */
const count = (text: string, part: string) => text.split(part).length - 1
const path = join(import.meta.dirname, '../../../../server/files/data/hh3.json')
/**
 * Read while the module loads, so a missing or broken data file fails every test here, including
 * those that use `TEST_PACK`.
 */
const data: HH3Data = JSON.parse(readFileSync(path, 'utf8'))
/** The names of the rules listed under a title, up to the next title if given. */
const namesUnder = (document: string, title: string, next?: string): (string | undefined)[] => {
  // A title that isn't in the document leaves the group empty, and the result is then an empty
  // list instead of an error.
  const [, group = ''] = document.split(`<h3>${title}</h3>`)
  const [told = ''] = next ? group.split(`<h3>${next}</h3>`) : [group]
  return [...told.matchAll(/<div class="an">([^<]*)/g)].map(([, name]) => name?.trim())
}

test('a reference has a card for every unit, and each rule’s text once', () => {
  // The name has characters that HTML reserves, so that the escaping can be checked below.
  const force = { ...bigForce(data), name: 'Us & <them>' }
  const fills = force.detachments.flatMap((detachment) => detachment.fills)
  for (const { id: layout } of REFERENCE_LAYOUTS) {
    const document = hh3ReferenceHtml(data, force, { ...COLOURS, layout })
    expect(count(document, '<article class="sheet">')).toBe(fills.length)
    // A double quote in a unit's name is escaped in the document, so the expected name has to be
    // escaped in the same way.
    for (const fill of fills)
      expect(document).toContain(unitOfFill(data, fill)!.name.replaceAll('"', '&quot;'))
    const names = namesUnder(document, 'SPECIAL RULES')
    // Guards the next check, which an empty list would pass with 0 equal to 0.
    expect(names.length).toBeGreaterThan(20)
    expect(new Set(names).size).toBe(names.length)
    expect(document).toContain('Us &amp; &lt;them&gt;')
    // Looks for what a failed build leaves behind: an unescaped name, a missing value, an object
    // printed as text, or a placeholder that no trait has filled.
    expect(document).not.toMatch(/<them>|undefined|\[object|\[Allegiance\]|\[Legiones Astartes\]/)
  }
})

test.each([
  ['world-eaters', {}, ['Violent Overkill']],
  ['world-eaters', { ritePackage: 'hereticus' as const }, ['Brutal Dismemberment']],
  ['space-wolves', {}, ['A Saga Woven of Glory', 'No Prey Escapes']],
])(
  'a reference lists the gambits of the army’s own legion and rite: %s with %o',
  (legion, fields, expected) => {
    const force = newHH3Roster(data, { name: 'F', legion, allegiance: 'traitor' })
    const document = hh3ReferenceHtml(data, { ...force, ...fields }, { ...COLOURS, layout: 'compact' })
    const names = namesUnder(document, 'GAMBITS', 'SPECIAL RULES')
    // The army's own gambits are those after "Finishing Blow". The comparison is exact, so a
    // gambit of the other rite would fail it too.
    expect(names.slice(names.indexOf('Finishing Blow') + 1)).toEqual(expected)
  },
)

test('empty detachments and units missing from the data are still listed', () => {
  const force = withUnits(testForce(), { 'primary/Troops#0': 'Line Squad' })
  const allied = addDetachment(TEST_PACK, force, 'allied', { legion: 'mechanicum' })
  const [first, ...others] = allied.detachments
  // Changes just the unit's id, so the slot stays filled but its unit can't be found. The list and
  // the card each have their own text for this.
  const gone = { ...first!, fills: [{ ...first!.fills[0]!, unitId: 'gone' }] }
  const document = hh3ReferenceHtml(TEST_PACK, { ...allied, detachments: [gone, ...others] }, COLOURS)
  expect(document).toContain('gone no longer exists in the data')
  expect(document).toContain('No datasheet in this app for that unit')
  // A detachment without units keeps its heading, with a count of 0.
  expect(document).toContain('ALLIED DETACHMENT · MECHANICUM <span>0</span>')
})

test('a card names the powers of its unit, and their texts are printed after the cards', () => {
  const force = withUnits(testForce(), { 'primary/Command#0': 'Wolf Captain' })
  // The first piece holds the list and the cards, the second what follows the heading of the
  // rules.
  const [cards, glossary] = hh3ReferenceHtml(TEST_PACK, force, COLOURS).split('<h3>SPECIAL RULES</h3>')
  expect(cards).toContain('Storm Call')
  expect(glossary).toContain('A storm.')
})

// A value becomes X and a note on who has the rule is dropped, but the last case keeps its
// brackets as they are.
test.each([
  ['Fear (2)', 'Fear (X)'],
  ['Deep Strike (Infantry only)', 'Deep Strike'],
  ['Feel No Pain (5+) (Sergeants only)', 'Feel No Pain (X)'],
  ['Heavy (FP)', 'Heavy (FP)'],
])('"%s" is listed in the glossary as "%s"', (name, expected) => {
  expect(glossaryName(name)).toBe(expected)
})
