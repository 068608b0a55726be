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
const PAGES = new Set(filesIn('app').map((file) => plain(`/${file.replace(/\.tsx?$/, '')}`)))

/** An address begins with a slash, the name of a page of the same game doesn't. */
const LINK = /(?:\b(?:wayTo|useLikelyWay|useGoBack|router\.\w+)\(|\bpathname: |\bhref=)'([^'?#]+)[^']*'/g

test('each link inside the app leads to a page', () => {
  const lost = filesIn('src').flatMap((file) => {
    if (!/(?<!\.test)\.tsx?$/.test(file)) return []
    const [game = ''] = file.split('/')
    const home = GAMES.includes(game) ? `/${game}/` : '/'
    const text = readFileSync(join(ROOT, 'src', file), 'utf8')
    return [...text.matchAll(LINK)].flatMap(([, link = '']) => {
      // Sheets have ways too.
      if (!link.startsWith('/') && !/\buse(?:Likely)?Way/.test(text)) return []
      const address = plain(link.startsWith('/') ? link : home + link)
      const isPage = PAGES.has(address) || [...PAGES].some((page) => fits(page, address))
      return isPage ? [] : `${file}: ${link}`
    })
  })
  expect(lost).toEqual([])
})

/** "/battle/round/1" is a "/battle/round/[n]". */
function fits(page: string, address: string): boolean {
  const [pieces, words] = [page.split('/'), address.split('/')]
  return (
    pieces.length === words.length && pieces.every((piece, at) => piece === words[at] || piece[0] === '[')
  )
}
