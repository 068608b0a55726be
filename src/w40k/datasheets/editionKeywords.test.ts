/*
 * Checks that a keyword's text follows the edition, and that keywords absent from the 10th drop
 * out of its lists.
 */
import { expect, test } from 'vitest'
import { keywordsOf } from './editionKeywords'

test.each([
  ['another rule under the same name', 'Psychic', /Ballistic Skill/, /psychic attack/],
  ['a rule with another test', 'Hazardous', /hazard roll/, /on a D6 roll of 1/],
  ['a rule whose 10th-edition text is missing', 'Fly', /take to the air/, undefined],
  ['a keyword that is the same in both', 'Rapid Fire 2', /2 more attack/, /2 more attack/],
])('a keyword has the text of the chosen edition: %s', (_, keyword, eleventh, tenth) => {
  expect(keywordsOf('11e').lookup(keyword)?.text).toMatch(eleventh)
  const text = keywordsOf('10e').lookup(keyword)?.text
  // Without a 10th-edition pattern, the lookup must give no text at all.
  if (tenth) expect(text).toMatch(tenth)
  else expect(text).toBeUndefined()
})

test('keywords that the 10th edition lacks are neither highlighted in its texts nor found', () => {
  const { names, entries } = keywordsOf('10e')
  const titles = entries().map(({ title }) => title)
  // "Lance" is the counter-check: it must stay, so an empty list can't pass.
  expect([names().includes('Cleave'), titles.includes('Cleave {X}'), titles.includes('Lance')]).toEqual([
    false,
    false,
    true,
  ])
})
