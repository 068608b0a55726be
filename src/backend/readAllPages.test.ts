/*
 * Reads a simulated table of 2500 rows and compares where each request started with how many rows
 * came back. The reads start while the table of cases is being built; the test only awaits them.
 */
import { expect, test } from 'vitest'
import { readAllPages } from './readAllPages'

const pages = (
  count: number | null,
  cap: number,
  { failAt = -1, ...limits }: { failAt?: number; most?: number; atOnce?: number } = {},
) => {
  const asked: number[] = []
  const read = readAllPages(async (from, to) => {
    asked.push(from)
    if (asked.length === failAt) return { data: null, error: { message: 'no' } }
    // `to` is inclusive, hence the + 1. With a cap of 1000, the request from 2000 gets min(3000,
    // 3000, 2500) - 2000 = 500 rows.
    const length = Math.max(0, Math.min(to + 1, from + cap, 2500) - from)
    const data = Array.from({ length }, (_, n) => ({ id: `${from + n}` }))
    // Only the first page tells the count, since the reader takes the total from that page alone.
    return { data, error: null, count: from ? null : count }
  }, limits)
  return read.then(({ data }) => ({ asked, read: data?.length }))
}

test.each([
  ['a backend that caps its pages is read to the end', pages(2500, 500), [0, 500, 1000, 1500, 2000], 2500],
  [
    'a backend that doesn’t tell the number of rows is read up to the first short page',
    pages(null, 1000),
    [0, 1000, 2000],
    2500,
  ],
  ['large rows come in smaller pages', pages(null, 1000, { atOnce: 900 }), [0, 900, 1800], 2500],
  ['no more rows are read than wanted', pages(2500, 1000, { most: 1200 }), [0, 1000], 1200],
  [
    'an error on a later page makes the whole read fail',
    pages(2500, 1000, { failAt: 2 }),
    [0, 1000],
    undefined,
  ],
])('%s', async (_, run, asked, read) => {
  expect(await run).toEqual({ asked, read })
})
