import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'

const ROOT = join(import.meta.dirname, '..')
const GAMES = ['hh3', 'killteam', 'necromunda']

const filesIn = (folder: string): string[] =>
  readdirSync(join(ROOT, folder), { recursive: true, encoding: 'utf8' }).map((file) =>
    file.replaceAll('\\', '/'),
  )

/** "/hh3/unit/[id]": groups are in no address. */
const plain = (address: string): string => address.replace(/\/\([^()]+\)|\/index$/g, '') || '/'
/** Each also as a text that is put together leads there: `/unit/${id}` fits "/unit/[]". */
const PAGES = new Set(
  filesIn('app').flatMap((file) => {
    const page = plain(`/${file.replace(/\.tsx$/, '')}`)
    return file.endsWith('.tsx') ? [page, page.replace(/\[\w+\]/g, '[]')] : []
  }),
)

/** A text that begins with a slash. Files have a dot, and a service's path ends with another slash. */
const ADDRESS = /(?<!\btr\()(['"`])(\/[a-z(](?:[\w/()[\]-]|\$\{[^}]*\})*)(?<!\/)(?:[?#][^'"`]*)?\1/g
/** The name of a page of the same game. */
const NAME = /\b(?:wayTo|useLikelyWay)\('([a-z][^'?#]*)/g

test('each link inside the app leads to a page', () => {
  const lost = filesIn('src').flatMap((file) => {
    if (!/(?<!\.test)\.tsx?$/.test(file) || file.includes('/testing/')) return []
    const [game = ''] = file.split('/')
    const home = GAMES.includes(game) ? `/${game}/` : '/'
    const text = readFileSync(join(ROOT, 'src', file), 'utf8')
    const addresses = [...text.matchAll(ADDRESS)].map((found) => found[2]!)
    // Sheets have ways too.
    const names = /\buse(?:Likely)?Way/.test(text)
      ? [...text.matchAll(NAME)].map(([, name]) => home + name)
      : []
    return [...addresses, ...names]
      .filter((link) => !PAGES.has(plain(link).replace(/\$\{[^}]*\}/g, '[]')))
      .map((link) => `${file}: ${link}`)
  })
  expect(lost).toEqual([])
})
