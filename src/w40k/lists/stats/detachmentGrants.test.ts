/*
 * Checks how detachment rules are read in two stages: which weapon keywords the text grants
 * permanently, and whether the subject of such a grant covers a unit.
 */
import { expect, test } from 'vitest'
import { detachmentWeaponGrants, grantReaches } from './detachmentGrants'

// The three empty results have different causes: "while" marks a condition, "against" can't be
// part of a subject, and "Choose one" in a later sentence discards the whole text.
test.each([
  [
    'Ranged weapons carried by friendly ADEPTUS ASTARTES INFANTRY units have the [LETHAL HITS] ability.',
    ['ranged Lethal Hits, ADEPTUS ASTARTES INFANTRY units'],
  ],
  [
    'Attacks made by your ORKS models have [SUSTAINED HITS 1] and [ANTI-INFANTRY 4+].\nThey can re-roll Advance rolls.',
    ['any Sustained Hits 1, ORKS models', 'any Anti-Infantry 4+, ORKS models'],
  ],
  ['Melee attacks made by friendly ORKS units have [LANCE] while they charge.', []],
  ['Attacks made by friendly ORKS units against CHAOS units have [LANCE].', []],
  ['Ranged attacks made by friendly ORKS units have [HEAVY]. Choose one of them.', []],
])('permanent weapon keywords are read from "%s"', (description, grants) => {
  // A grant without "ranged" or "melee" has no kind, which is shown as "any".
  const found = detachmentWeaponGrants({ name: 'Rule', description })
  expect(
    found.map(
      ({ kind = 'any', keyword, subject, subjectNoun }) => `${kind} ${keyword}, ${subject} ${subjectNoun}`,
    ),
  ).toEqual(grants)
})

// For ORKS INFANTRY, a unit with only Infantry leaves "orks" unmatched and isn't reached.
test.each([
  ['one of several keywords will do', 'INFANTRY / MOUNTED', ['Mounted'], true],
  ['all words of a keyword pair are needed', 'ORKS INFANTRY', ['Infantry'], false],
  ['the longest keyword is read first', 'DEATH GUARD INFANTRY', ['Death Guard', 'Infantry'], true],
  ['a subject with words that aren’t keywords means every unit', 'WOUNDED INFANTRY', ['Mounted'], true],
])('a rule’s subject is matched with a unit’s keywords: %s', (_, subject, words, reached) => {
  // WOUNDED is missing here, so its subject counts as reaching every unit.
  const vocabulary = ['Infantry', 'Mounted', 'Orks', 'Death Guard', 'Guard']
  expect(grantReaches(subject, words, vocabulary)).toBe(reached)
})
