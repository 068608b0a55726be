import { expect, test } from 'vitest'
import { ruleSentences } from './rulesTexts'

test('the sentences of a rule are listed without bullets, labels and headings', () => {
  const text = 'ORDERS\nIt can act. Then it stops:\n• Strike: Re-roll 1s. Once.\n• Howling Banshees'
  expect([...ruleSentences([{ name: 'A Name that ends.', description: text }])]).toEqual([
    'It can act.',
    'Then it stops:',
    'Re-roll 1s.',
    'Once.',
  ])
})
