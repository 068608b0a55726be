/*
 * Checks how files fetched on demand behave when the network fails and comes back. Each test
 * counts the requests in `asked` and switches `isOffline` to let a retry succeed.
 */
import { expect, test } from 'vitest'
import { filesOnDemand } from './lateFiles'

test('a file is fetched once, and again after a failure', async () => {
  const asked: string[] = []
  let isOffline = true
  const fetchable = (id: string) =>
    [
      id,
      async () => {
        asked.push(id)
        if (id === 'orks' && isOffline) throw new Error('no network')
        return { default: [`${id} texts`] }
      },
    ] as const
  const files = filesOnDemand(new Map([fetchable('orks'), fetchable('necrons')]))

  await expect(files.fetch()).rejects.toThrow('no network')
  // Necrons arrived although the joint fetch failed, and an id without a file is never reported as
  // missing.
  expect(files.missing(['orks', 'necrons', 'unknown'])).toEqual(['orks'])
  isOffline = false
  // Both calls want orks at the same time, but share one request, so `asked` gains a single entry.
  await Promise.all([files.fetch(), files.fetch(['orks'])])

  expect(files.read('orks')).toEqual(['orks texts'])
  expect(asked).toEqual(['orks', 'necrons', 'orks'])
})

test('reading a missing file suspends the render, and fails if the file can’t be fetched, until the fetch is retried', async () => {
  const asked: string[] = []
  let isOffline = true
  const files = filesOnDemand(
    new Map([
      [
        'orks',
        async () => {
          asked.push('orks')
          if (isOffline) throw new Error('no network')
          return { default: ['orks texts'] }
        },
      ],
    ]),
  )
  const drawn = () => {
    try {
      return files.read('orks')
    } catch (thrown) {
      return thrown
    }
  }

  // The first read throws a promise, which `drawn` returns. Awaiting it lets the request fail and
  // its error be recorded, so later reads throw that error without a new request.
  await drawn()
  const tries = asked.length
  for (let times = 0; times < 10; times++) expect(await drawn()).toEqual(new Error('no network'))
  expect(asked).toHaveLength(tries)

  isOffline = false
  await files.fetch()
  expect(drawn()).toEqual(['orks texts'])
})
