import { expect, test } from 'vitest'
import { lateFiles } from './lateFiles'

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
  const files = lateFiles(new Map([fetchable('orks'), fetchable('necrons')]))

  await expect(files.fetch()).rejects.toThrow('no network')
  expect(files.missing(['orks', 'necrons', 'unknown'])).toEqual(['orks'])
  isOffline = false
  await Promise.all([files.fetch(), files.fetch(['orks'])])

  expect(files.get('orks')).toEqual(['orks texts'])
  expect(asked).toEqual(['orks', 'necrons', 'orks'])
})
