import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { CoreRulesChapter } from '@/w40k/data/coreRules'
import type { LANGUAGES } from './localNames'

// An index of the core rules: titles, numbers and the few known page numbers.

interface Titled {
  title: string
  page?: number
  names: Record<(typeof LANGUAGES)[number], string>
}

interface RawChapter extends Titled {
  n: number
  part: string
  entries: (Titled & { ref: string })[]
}

const FILE = 'core-rules-index.json'

const readIndex = (dir: string): RawChapter[] =>
  existsSync(join(dir, FILE)) ? JSON.parse(readFileSync(join(dir, FILE), 'utf8')) : []

export const coreRules = (dir: string): CoreRulesChapter[] =>
  readIndex(dir).map(({ n, title, page, part, entries }) => ({
    n,
    title,
    page,
    part,
    entries: entries.map((entry) => ({ ref: entry.ref, section: n, title: entry.title, page: entry.page })),
  }))

/** Some titles are printed all in capitals, some with the formatting marks from the text. */
function asTitle(printed: string): string {
  const text = printed.replace(/[\],]+$/, '')
  return text === text.toUpperCase() ? text.charAt(0) + text.slice(1).toLowerCase() : text
}

/** Rows of English and local titles, as `localNames` takes them. */
export const coreRulesNames = (dir: string): Record<string, string>[] =>
  readIndex(dir)
    .flatMap((chapter) => [chapter, ...chapter.entries])
    .map(({ title, names }) => ({
      en: title,
      ...Object.fromEntries(Object.entries(names).map(([language, name]) => [language, asTitle(name)])),
    }))
