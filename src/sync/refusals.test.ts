import { expect, test } from 'vitest'
import { pushOneByOne } from './refusals'

test('faults of the session refuse no item', async () => {
  const send = (codes: (string | null)[]) =>
    pushOneByOne([...codes.keys()], async (row) => ({
      error: codes[row] === '' ? null : { message: 'no', code: codes[row] },
    }))
  expect(await send([null, null, null, ''])).toEqual({ landed: [], refused: [] })
  expect(await send(['23514', '23514'])).toEqual({ landed: [], refused: [] })
  expect(await send([null, '', '23514'])).toMatchObject({ landed: [1], refused: [{ row: 0 }, { row: 2 }] })
})
