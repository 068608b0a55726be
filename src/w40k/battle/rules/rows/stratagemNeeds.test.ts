/*
 * Checks how the text of a stratagem tells which further units it needs, whether a unit meets such
 * a need, and whether the stratagem reacts to the loss of a unit of your own. The last test limits
 * the time that the matching may take on very long texts.
 */
import { expect, test } from 'vitest'
import { measureCpuTime } from '@/platform/testing/measureCpuTime'
import { firesOnADeath, meets, stratagemNeeds } from './stratagemNeeds'

/**
 * Leaves out the bare word "unit", which would otherwise count as a kind of unit in "one friendly
 * unit within 6"".
 */
const wordsNeeded = (target: string, when = '') =>
  stratagemNeeds({ target, when }, ({ phrase }) => phrase !== 'unit').map((need) =>
    'warlord' in need ? 'WARLORD' : need.words.join(' '),
  )

// "That VEHICLE unit" is a need only if the text for "when" speaks of your own VEHICLE unit.
test.each([
  [
    'One ADEPTUS ASTARTES unit from your army, plus up to two friendly BATTLELINE units within 6" of it.',
    '',
    ['battleline'],
  ],
  [
    'One CHARACTER unit from your army plus one ADEPTA SORORITAS INFANTRY unit from your army.',
    '',
    ['adepta sororita infantry'],
  ],
  ['That VEHICLE unit.', 'Just after one of your VEHICLE units has shot.', ['vehicle']],
  ['That VEHICLE unit.', 'Just after an enemy VEHICLE unit has shot.', []],
  ['One unit from your army plus one friendly unit within 6" of it.', '', []],
  ['One unit plus one friendly objective marker.', '', []],
  ['Your NECRONS WARLORD.', '', ['WARLORD']],
])('the units that a stratagem needs are read from its target: %s', (target, when, needs) => {
  expect(wordsNeeded(target, when)).toEqual(needs)
})

test('a unit meets a stratagem’s need if its keywords have all the words, in any order, singular or plural', () => {
  // The words are given as the parser stores them, in lower case and without a final "s".
  const need = { phrase: '', words: ['adepta', 'sororita', 'infantry'] }
  const unit = (...keywords: string[]) => ({ name: 'Squad', keywords })
  expect(meets(unit('Infantry', 'Adepta Sororitas'), need)).toBe(true)
  expect(meets(unit('Adepta Sororitas'), need)).toBe(false)
})

test.each([
  ['Just after an enemy unit destroys one of your units.', true],
  ['Any phase, just after one of your units is destroyed.', true],
  ['Just after an enemy unit destroyed an enemy unit.', false],
  ['Just after one of your units has destroyed an enemy unit.', false],
])(
  'whether a stratagem is used after the player’s own unit was destroyed is read from its text: %s',
  (when, dies) => {
    expect(firesOnADeath({ when })).toBe(dies)
  },
)

test('finding the units that a stratagem needs takes less than a second for a text of 25,000 words', () => {
  // Makes 25,000 words with 5,000 places where a match can begin. The limit of 80 characters per
  // phrase keeps each attempt short.
  const target = 'plus one friendly '.repeat(5_000) + 'that a '.repeat(5_000)
  expect(measureCpuTime(() => stratagemNeeds({ target, when: target }, () => true))).toBeLessThan(1_000)
})
