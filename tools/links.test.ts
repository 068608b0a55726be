import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'

const ROOT = join(import.meta.dirname, '..')
const GAMES = ['hh3', 'killteam', 'necromunda']

const filesIn = (folder: string): string[] =>
  readdirSync(join(ROOT, folder), { recursive: true, encoding: 'utf8' }).map((file) =>
    file.replaceAll('\\', '/'),
  )

/** The address of a file in `app`, such as "/hh3/unit/[id]": names of route groups aren't part of it. */
const plain = (address: string): string => address.replace(/\/\([^()]+\)|\/index$/g, '') || '/'
/** All pages. "/unit/[id]" is also listed as "/unit/[]", to match links such as `/unit/${id}`. */
const PAGES = new Set(
  filesIn('app').flatMap((file) => {
    const page = plain(`/${file.replace(/\.tsx$/, '')}`)
    return file.endsWith('.tsx') ? [page, page.replace(/\[\w+\]/g, '[]')] : []
  }),
)

/**
 * Matches addresses: strings that begin with a slash. Names of files contain a dot, and paths of services end with
 * another slash, so neither matches.
 */
const ADDRESS = /(?<!\btr\()(['"`])(\/[a-z(](?:[\w/()[\]-]|\$\{[^}]*\})*)(?<!\/)(?:[?#][^'"`]*)?\1/g
/** Matches the name of a page in the same game, as passed to `wayTo`. */
const NAME = /\b(?:wayTo|useWayToLikelyPage)\('([a-z][^'?#]*)/g

test('each link inside the app leads to a page', () => {
  const lost = filesIn('src').flatMap((file) => {
    if (!/(?<!\.test)\.tsx?$/.test(file) || file.includes('/testing/')) return []
    const [game = ''] = file.split('/')
    const home = GAMES.includes(game) ? `/${game}/` : '/'
    const text = readFileSync(join(ROOT, 'src', file), 'utf8')
    const addresses = [...text.matchAll(ADDRESS)].map((found) => found[2]!)
    // Only search files that use the hook: elsewhere, `wayTo` opens a sheet, not a page.
    const names = /\buse(?:Likely)?Way/.test(text)
      ? [...text.matchAll(NAME)].map(([, name]) => home + name)
      : []
    return [...addresses, ...names]
      .filter((link) => !PAGES.has(plain(link).replace(/\$\{[^}]*\}/g, '[]')))
      .map((link) => `${file}: ${link}`)
  })
  expect(lost).toEqual([])
})
