/*
 * Pins down how rules text is split into paragraphs and runs, how these are grouped into sections,
 * and how a section's turn is read. Most cases turn the result into something short to compare:
 * marked strings for the formatting and paragraph counts for the grouping. The last test guards
 * the way back, from formatted paragraphs to the plain text.
 */
import { expect, test } from 'vitest'
import { glossaryNames } from '@/i18n/glossary'
import { formatRulesText, rulesPlainText } from './rulesFormat'
import { rulesSections, sectionTurns } from './rulesSections'

/** Each formatted paragraph as text, with marks: **bold**, ##heading##, ^caps^ and _keyword_. */
const marked = (text: unknown, names = glossaryNames()) =>
  formatRulesText(text, { names }).map((paragraph) =>
    paragraph
      .map((span) => {
        // The first match wins, so a run with several properties shows only one mark. Heading
        // comes before bold, and a keyword is marked only if nothing else applies.
        const mark = span.heading ? '##' : span.bold ? '**' : span.caps ? '^' : span.keyword ? '_' : ''
        return mark + span.text + mark
      })
      .join(''),
  )

// Several cases come in pairs that show where a rule stops: a keyword counts on its own but not
// inside a longer name, and a line in capitals is a heading unless it ends with a full stop.
test.each<[string, unknown, string[]]>([
  ['nothing', undefined, []],
  ['blanks', ' \n\t\n ', []],
  ['line ends of any kind', 'One \r\n\r\n  two\rthree', ['One', 'two', 'three']],
  ['a rule name', 'Martial Mastery: Sustained Hits 1', ['**Martial Mastery:** _Sustained Hits 1_']],
  [
    'a rule name before a French colon',
    'Martial Mastery\u00a0: it hits',
    ['**Martial Mastery\u00a0:** it hits'],
  ],
  [
    'unit keywords, whole and longest first',
    'Skilled Crews: Vehicle weapons of Chaos Space Marines, not vehicles, have [ASSAULT]',
    ['**Skilled Crews:** ^Vehicle^ weapons of ^Chaos Space Marines^, not vehicles, have _[ASSAULT]_'],
  ],
  [
    'a name that begins with a keyword',
    'Beast Snagga Boyz, a BEAST Model and an Infantry Character',
    ['Beast Snagga Boyz, a ^BEAST^ Model and an ^Infantry^ ^Character^'],
  ],
  [
    'a name that ends with a keyword',
    'In the Shadow of Chaos, a unit of CHAOS or of Chaos Knights',
    ['In the Shadow of Chaos, a unit of ^CHAOS^ or of ^Chaos Knights^'],
  ],
  [
    'several rules in a line',
    'Pick one. Visions of Pain (Psychic): It hurts. Swift: It runs.',
    ['Pick one.', '**Visions of Pain (Psychic):** It hurts.', '**Swift:** It runs.'],
  ],
  ['a name after a colon', 'Effect: Swift: it runs', ['**Effect:** Swift: it runs']],
  ['a capital inside a sentence', 'Choose your Warlord: it leads', ['Choose your Warlord: it leads']],
  ['seven words before a colon, too many for a name', 'A B C D E F G: no', ['A B C D E F G: no']],
  ['no text after the colon', 'Choose one:', ['Choose one:']],
  ['a heading', "ANGEL'S WRATH (2)\nNOT ONE.\nNO", ["##ANGEL'S WRATH (2)##", 'NOT ONE.', 'NO']],
  [
    'keywords in prose',
    'assault with anti-infantry 4+ and twin-linked, rapid fire D6+3, or [Assault]',
    ['assault with _anti-infantry 4+_ and _twin-linked_, _rapid fire D6+3_, or _[Assault]_'],
  ],
])('a rule is split into formatted paragraphs: %s', (_, text, paragraphs) => {
  expect(marked(text)).toEqual(paragraphs)
})

// "Alle Modelle:" stays plain because it isn't among the given labels, while "Touches fatales" is
// and so begins a paragraph. The capital VÉHICULE also matches its plural, but not the lower-case
// word.
test('in a translation, rule names and keywords are recognised as that language writes them', () => {
  const text = 'Alle Modelle: im Schatten des Chaos. Touches fatales\u00a0: CHAOS, VÉHICULES, véhicule'
  const translated = { labels: ['Touches fatales'], capitals: ['CHAOS', 'VÉHICULE'] }
  expect(formatRulesText(text, { translated })).toEqual([
    [{ text: 'Alle Modelle: im Schatten des Chaos.' }],
    [
      { text: 'Touches fatales\u00a0:', bold: true },
      { text: ' ' },
      { text: 'CHAOS', caps: true },
      { text: ', ' },
      { text: 'VÉHICULES', caps: true },
      { text: ', véhicule' },
    ],
  ])
})

/**
 * Counts paragraphs as [lead, body of each section, coda]. Headings aren't counted in the bodies.
 */
const shape = (text: string, source?: string) => {
  const { lead, sections, coda } = rulesSections(formatRulesText(text), source)
  return [lead.length, sections.map(({ body }) => body.length), coda.length]
}

test('closing paragraphs about the whole rule don’t belong to its last section', () => {
  // A single heading makes no sections: all three lines, the heading included, stay in the lead.
  expect(shape('Lead.\nFIRST PART\nOne.')).toEqual([3, [], 0])
  const rule = 'Lead.\nFIRST PART\nOne.\nSECOND PART\nTwo.\nRestrictions: once.\nAnd no more.'
  expect(shape(rule)).toEqual([1, [1, 1], 2])
  // With a paragraph about restrictions in the first section too, nothing is split off and the
  // last section keeps all three paragraphs.
  expect(shape(rule.replace('One.', 'Restrictions apply.'))).toEqual([1, [1, 3], 0])
  // A closing paragraph stays if its section would otherwise be empty.
  expect(shape('FIRST PART\nOne.\nSECOND PART\nRestrictions: once.')).toEqual([0, [1, 1], 0])
  const translated = 'Vorab.\nERSTER TEIL\nEins.\nZWEITER TEIL\nZwei.\nGrenzen: einmal.\nMehr nicht.'
  // The German words alone don't reveal the coda. With the English rule as source it is found by
  // position, which needs equally many paragraphs: one more in the source, and the result is again
  // [1, 3].
  expect(shape(translated)).toEqual([1, [1, 3], 0])
  expect(shape(translated, rule)).toEqual([1, [1, 1], 2])
  expect(shape(translated, `${rule}\nMore.`)).toEqual([1, [1, 3], 0])
})

test('the turn in which a section applies is read from its first words', () => {
  const openings = [
    'Your Shooting phase. Shoot.',
    'At the start of your opponent’s Command phase, wait.',
    'At the end of the Fight phase, rest.',
    'In your Shooting phase, once this unit has shot, stop.',
    'Any phase, go.',
  ]
  const text = openings.map((opening, at) => `PART ${'ABCDE'[at]}\n${opening}`).join('\n')
  // The fourth opening names your Shooting phase but adds a condition, and the fifth names no
  // particular phase, so neither gives a turn.
  expect(sectionTurns(text)).toEqual(['your', 'opponent', 'either', undefined, undefined])
})

// `RulesBody` relies on this when it searches the English text for a paragraph's plain words: a
// lost bracket or colon would make the paragraph look translated.
test('plain text contains every word of the rule', () => {
  const text = 'Swift: Infantry have [ASSAULT].\nAND THEN\nThe end.'
  expect(rulesPlainText(formatRulesText(text))).toBe(text)
})
