import { expect, test } from 'vitest'
import { textsWordedAlike } from './reworded'
import type { FactionFacts } from './source/factions'
import { indexTexts, parseTexts } from './texts'

const facts = (faction: string, owner: string, wordings: Record<string, string>) =>
  ({ id: faction, units: [{ name: owner, wordings }], detachments: [] }) as unknown as FactionFacts

const written = (text: string) =>
  indexTexts(parseTexts(text, { file: 'orks/abilities.txt', folder: 'orks', kind: 'ability' }))

const texts = textsWordedAlike(
  written('## Rewritten\nOf this edition.'),
  [facts('orks', 'Nobz', { Same: 'a', Moved: 'b', Reworded: 'c', Rewritten: 'd', Spelled: 'e' })],
  {
    texts: written('## Same; Elsewhere; Moved; Reworded; Rewritten; Spelled\n@ Nobz; Boyz\nOf the other.'),
    facts: [
      facts('orks', 'Nobz', { Same: 'a', Reworded: 'x', Rewritten: 'x', Spelled: 'x' }),
      facts('orks', 'Boyz', { Elsewhere: 'b' }),
    ],
  },
  ({ name }) => name === 'Spelled',
)

test.each([
  ['with the same wording', 'Same', 'Of the other.'],
  ['with the same wording, but another name and unit', 'Moved', 'Of the other.'],
  ['with another wording', 'Reworded', undefined],
  ['that already has a text of its own', 'Rewritten', 'Of this edition.'],
  ['with another wording, but listed as having the same meaning', 'Spelled', 'Of the other.'],
])('another edition’s text is only used if it fits the rule: a rule %s', (_, name, text) => {
  expect(texts.textFor({ faction: 'orks', kind: 'ability', owner: 'Nobz', name })?.text).toBe(text)
})
