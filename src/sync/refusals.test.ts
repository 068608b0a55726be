/*
 * Feeds `pushOneByOne` scripted answers to check when a failed row counts as refused.
 */
import { expect, test } from 'vitest'
import { pushOneByOne } from './refusals'

/**
 * Each row is an index into `answers`, so row 2 gets the third answer.
 */
const send = (answers: [status: number, code?: string][]) =>
  pushOneByOne([...answers.keys()], async (row) => {
    const [status, code] = answers[row]!
    return { error: status === 201 ? null : { message: 'no', code }, status }
  })

// Three errors without a code in a row end the first case before its 201 is reached. In the
// second, no `accepted` row is given to prove the content at fault, so nothing counts as refused.
test.each<[string, [number, string?][], object]>([
  ['the session is at fault', [[400], [400], [400], [201]], { landed: [], refused: [], settled: false }],
  [
    'nothing is accepted',
    [
      [400, '23514'],
      [400, '23514'],
    ],
    { landed: [], refused: [], settled: false },
  ],
  ['two are refused', [[400], [201], [400, '23514']], { landed: [1], refused: [{ row: 0 }, { row: 2 }] }],
  ['the connection is lost on the way', [[201], [0], [0]], { landed: [0], refused: [], settled: false }],
])('a row counts as refused only if its own content is the reason: %s', async (_, answers, outcome) => {
  expect(await send(answers)).toMatchObject(outcome)
})
