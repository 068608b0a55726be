import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { pagesAhead } from '../src/basics/pages'

const APP = join(import.meta.dirname, '../app')

/** The page itself, or one behind a tab. */
const routeOf = (path: string): string =>
  ['.tsx', '/index.tsx', '/(tabs)/index.tsx']
    .map((end) => path + end)
    .concat(`${path.replace(/\/([^/]*)$/, '/(tabs)/$1')}.tsx`)
    .map((file) => join(APP, file))
    .find(existsSync) ?? path

test('a page whose screen has come is offered', () => {
  const built = pagesAhead.filter((path) => !readFileSync(routeOf(path), 'utf8').includes('ComingLater'))
  expect(built, 'to be taken off the list in src/basics/pages.ts').toEqual([])
})
