import { readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { expect, test } from 'vitest'

const SRC = join(import.meta.dirname, '../src')

/**
 * Layers, from the ground up. A folder imports only from layers below it; features on the same layer don't import each
 * other.
 */
const COMMON = [
  ['platform'],
  ['basics'],
  ['i18n'],
  ['backend'],
  ['sync'],
  ['prefs'],
  ['theme'],
  ['ui'],
  ['account'],
  ['app-services', 'battle', 'collection', 'community', 'datasheets', 'events', 'lists', 'paper', 'photos'],
  ['community/screens', 'events/screens'],
]

/** Every game has the same layers, and imports from no other game. */
const GAMES = ['w40k', 'hh3', 'killteam', 'necromunda']
const FLOORS_OF_A_GAME = [
  'data',
  'lists',
  'datasheets',
  'boards',
  'sharing',
  'battle',
  'threat',
  'screens',
  'pages.ts',
]

const TOP = ['shell']

const isGame = (folder: string | undefined) => GAMES.includes(folder ?? '')

/** The layer of a module, given by its path under `src`; below 0 if it has none. */
function floorOf(path: string): number {
  const [top = '', folder = ''] = path.split('/')
  if (TOP.includes(top)) return COMMON.length + FLOORS_OF_A_GAME.length
  if (!isGame(top)) return COMMON.findIndex((floor) => floor.includes(placeOf(path)))
  const place = FLOORS_OF_A_GAME.indexOf(folder === 'pages' ? 'pages.ts' : folder)
  return place < 0 ? place : COMMON.length + place
}

const placeOf = (path: string): string => {
  const [top, folder] = path.split('/')
  if (isGame(top)) return `${top}/${folder?.replace(/\.ts$/, '')}`
  const room = `${top}/${folder}`
  return COMMON.flat().includes(room) ? room : top!
}

/** Whether a module may import another one. */
function isDownwards(from: string, to: string): boolean {
  if (placeOf(from) === placeOf(to)) return true
  const [game, other] = [from, to].map((path) => path.split('/')[0])
  if (isGame(game) && isGame(other) && game !== other) return false
  return floorOf(to) >= 0 && floorOf(to) < floorOf(from)
}

const isProduct = (path: string) => /\.tsx?$/.test(path) && !/\.test\.|testing/.test(path)

/** The modules under `src` that a file imports, as paths relative to `src`. */
function importsOf(file: string): string[] {
  const text = readFileSync(join(SRC, file), 'utf8')
  return [...text.matchAll(/(?:from|import|import\(|require\()\s*'(@\/|\.\.?\/)([^']+)'/g)].map(
    ([, root, path]) => (root === '@/' ? path! : relative(SRC, join(SRC, file, '..', root!, path!))),
  )
}

test('folders import only from lower layers, and games never from each other', () => {
  const files = (readdirSync(SRC, { recursive: true }) as string[]).filter(isProduct)
  expect(files.filter((file) => file.includes('/') && floorOf(file) < 0)).toEqual([])
  const wrong = files.flatMap((file) =>
    importsOf(file)
      .filter((path) => !path.startsWith('..') && !isDownwards(file, path))
      .map((path) => `${file} -> ${path}`),
  )
  expect(wrong).toEqual([])
})

test.each([
  ['killteam/screens/Hq.tsx', 'hh3/data/records', false],
  ['hh3/lists/points.ts', 'w40k/data/records', false],
  ['w40k/data/records.ts', 'w40k/lists/records', false],
  ['hh3/screens/Hq.tsx', 'hh3/lists/points', true],
  ['hh3/screens/Hq.tsx', 'battle/sides', true],
  ['battle/sides.ts', 'w40k/data/records', false],
  ['events/screens/game.ts', 'community/records', true],
  ['events/records.ts', 'events/screens/game', false],
  ['events/screens/game.ts', 'w40k/lists/records', false],
  ['shell/RootLayout.tsx', 'w40k/pages', true],
])('%s may import %s: %s', (from, to, allowed) => {
  expect(isDownwards(from, to)).toBe(allowed)
})
