import { readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { expect, test } from 'vitest'

const SRC = join(import.meta.dirname, '../src')

/** From the ground up. A folder imports from those below it; features on one floor don't know each other. */
const FLOORS = [
  ['platform'],
  ['basics'],
  ['i18n'],
  ['backend'],
  ['sync'],
  ['prefs'],
  ['theme'],
  ['ui'],
  ['account', 'app-services', 'collection', 'events', 'paper', 'photos'],
  ['w40k/data'],
  ['w40k/lists'],
  ['w40k/datasheets'],
  ['w40k/boards'],
  ['w40k/sharing'],
  ['w40k/battle'],
  ['w40k/screens'],
  ['shell'],
]

const folderOf = (path: string) => /^(?:w40k\/)?[^/]+/.exec(path)?.[0] ?? path
const floorOf = (path: string) => FLOORS.findIndex((floor) => floor.includes(folderOf(path)))

const isProduct = (path: string) => /\.tsx?$/.test(path) && !/\.test\.|testing/.test(path)

/** The modules under `src` that a file names, as paths from there. */
function importsOf(file: string): string[] {
  const text = readFileSync(join(SRC, file), 'utf8')
  return [...text.matchAll(/(?:from|import|import\(|require\()\s*'(@\/|\.\.?\/)([^']+)'/g)].map(
    ([, root, path]) => (root === '@/' ? path! : relative(SRC, join(SRC, file, '..', root!, path!))),
  )
}

test('imports run downwards only', () => {
  const files = (readdirSync(SRC, { recursive: true }) as string[]).filter(isProduct)
  expect(files.filter((file) => file.includes('/') && floorOf(file) < 0)).toEqual([])
  const upwards = files.flatMap((file) =>
    importsOf(file)
      .filter((path) => folderOf(path) !== folderOf(file) && floorOf(path) >= floorOf(file))
      .map((path) => `${file} -> ${path}`),
  )
  expect(upwards).toEqual([])
})
