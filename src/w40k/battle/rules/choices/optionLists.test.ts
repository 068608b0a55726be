/*
 * Checks which options `parseOptionList` finds in a rules text. Each option is flattened to one
 * string and the whole list is compared, so a wrong order or an extra option fails as well.
 */
import { expect, test } from 'vitest'
import { parseOptionList } from './optionLists'

/**
 * A missing cost joins as an empty string, so an option without one ends in a bare bar:
 * "Second|b|".
 */
const told = (text: string, numberedOnly?: boolean) =>
  parseOptionList(text, numberedOnly).map(({ name, text: body, cost }) => [name, body, cost].join('|'))

/**
 * Gives a case its second option, because a list of one is returned as empty.
 */
const SECOND = '\n\nSECOND: b'

test.each<[string, string, string[]]>([
  ['“(aura)” is part of the name', `1. WAR CRY (aura) - a${SECOND}`, ['War Cry (Aura)|a|', 'Second|b|']],
  ['a note on dice is a cost', `WAR CRY (double 4+) – a${SECOND}`, ['War Cry|a|double 4+', 'Second|b|']],
  ['a hyphen within a name', `BLOOD-MAD OF THE END: a${SECOND}`, ['Blood-mad of the End|a|', 'Second|b|']],
  [
    'names on a line of their own, with their text below or behind a blank line',
    "Select one of the following:\n\nHURON'S ELITE (Aura)\na\nb\n\nMobile Marauders:\n\nc",
    ["Huron's Elite (Aura)|a\nb|", 'Mobile Marauders|c|'],
  ],
  [
    'labels in running text and behind bullets',
    'Choose one of these. First Way: a. Second Way: b\n• Third Way: c',
    ['First Way|a.|', 'Second Way|b|', 'Third Way|c|'],
  ],
  [
    'headings that begin with their kind',
    'DEED: SLAY\na\n\nDEED: HOLD\nb\n\nQUALITY: FAST\nc',
    ['Deed: Slay|a|', 'Deed: Hold|b|', 'Quality: Fast|c|'],
  ],
  ['sentences aren’t names', 'This unit is: a\nRoll 2D6: b\nPick one: c', []],
  ['a single option is no list', 'ONLY: a', []],
])('the options that a rules text lists are found: %s', (_, text, options) => {
  expect(told(text)).toEqual(options)
})

test('with `numberedOnly`, only numbered options are read', () => {
  // The paragraph without a number is dropped, and the two that remain still count as a list.
  expect(told('ALWAYS: a\n\n1. FIRST - b\n\n2. SECOND - c', true)).toEqual(['First|b|', 'Second|c|'])
  // Without any numbers the result is empty: the heading and label parsers aren't tried as a
  // fallback.
  expect(told(`FIRST: a${SECOND}`, true)).toEqual([])
})
