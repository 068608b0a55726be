import { nameMatches, normalizeSearch, searchable } from '@/basics/searching'
import { tg, tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { factionKeywordLine } from '@/w40k/data/codex'
import type { Datasheet } from '@/w40k/data/records'
import { subscribeEditions } from '@/w40k/data/registry'
import { memoByRecord } from './memo'

/** The text plus its translation, if that differs, so that a search finds either. */
function bothLanguages(text: string): string {
  const translated = tg(text)
  return translated && translated !== text ? `${text} ${translated}` : text
}

export function searchText(...texts: (string | null | undefined)[]): string {
  let whole = ''
  for (const text of texts) if (text) whole += (whole && ' ') + bothLanguages(text)
  return searchable(whole)
}

interface Labelled {
  /** The English text to show. */
  label: string
  text: string
}

/** Normalised texts of a datasheet. The long ones are filled in when a search first needs them. */
interface Searchable {
  name: string
  formerNames: Labelled[]
  role: string
  keywords: Labelled[]
  /** All keywords in one string, so that a search can rule out most units quickly. */
  keywordWords: string
  abilities?: Labelled[]
  weapons?: Labelled[]
}

const labelled = (label: string, ...texts: string[]): Labelled => ({
  label,
  text: searchText(label, ...texts),
})

/** Cached, because thousands of datasheets share a few hundred keywords. */
const foldedKeywords = new Map<string, Labelled>()
subscribeEditions(() => foldedKeywords.clear())

function foldedKeyword(keyword: string): Labelled {
  const known = foldedKeywords.get(keyword) ?? labelled(keyword)
  foldedKeywords.set(keyword, known)
  return known
}

export const searchTextsOf = memoByRecord((datasheet: Datasheet): Searchable => {
  const printed = [...datasheet.keywords, ...factionKeywordLine(datasheet).keywords]
  const keywords = printed.map(foldedKeyword)
  return {
    name: searchText(datasheet.name),
    formerNames: (datasheet.legacyNames ?? []).map((name) => labelled(name)),
    role: searchText(datasheet.role),
    keywords,
    keywordWords: keywords.map(({ text }) => ` ${text}`).join('|'),
  }
})

function abilitiesOf(datasheet: Datasheet): Labelled[] {
  const texts = searchTextsOf(datasheet)
  texts.abilities ??= datasheet.abilities.map(({ name, description }) => labelled(name, description))
  return texts.abilities
}

function weaponsOf(datasheet: Datasheet): Labelled[] {
  const texts = searchTextsOf(datasheet)
  texts.weapons ??= datasheet.weapons.map(({ name, keywords }) => labelled(name, ...keywords))
  return texts.weapons
}

/** The hint "… counts as this", if a former name of the unit matches the query. */
export function formerNameHit(datasheet: Datasheet, query: string): string | null {
  const former = searchTextsOf(datasheet).formerNames.find(({ text }) => text.includes(query))
  return former ? tr('{name} counts as this', { name: tg(former.label) }) : null
}

export interface UnitMatch {
  kind: 'name' | 'counts-as' | 'role' | 'keyword' | 'ability' | 'weapon'
  label: string
}

/** Why the datasheet matches a normalised query; null if it doesn't. */
export function unitMatch(datasheet: Datasheet, query: string): UnitMatch | null {
  const texts = searchTextsOf(datasheet)
  const hit = (rows: readonly Labelled[]): string | undefined =>
    rows.find((row) => row.text.includes(query))?.label
  if (!query || nameMatches(texts.name, query)) return { kind: 'name', label: tg(datasheet.name) }
  const former = formerNameHit(datasheet, query)
  if (former) return { kind: 'counts-as', label: former }
  if (texts.role.includes(query)) return { kind: 'role', label: tg(datasheet.role ?? '') }
  const keyword = hit(texts.keywords)
  if (keyword) return { kind: 'keyword', label: tg(keyword) }
  const ability = hit(abilitiesOf(datasheet))
  if (ability) return { kind: 'ability', label: tgRule(ability) }
  const weapon = hit(weaponsOf(datasheet))
  return weapon ? { kind: 'weapon', label: tg(weapon) } : null
}

/** How close a search result is: the query is its name, part of its name or its role, or is found only in its texts. */
export const Closeness = { exact: 0, name: 1, role: 2, text: 3 } as const

export function closeness({ name }: Datasheet, { kind }: UnitMatch, query: string): number {
  if (kind === 'counts-as') return Closeness.name
  if (kind === 'role') return Closeness.role
  if (kind !== 'name') return Closeness.text
  return [name, tg(name)].some((text) => normalizeSearch(text) === query) ? Closeness.exact : Closeness.name
}

export const matchesUnit = (datasheet: Datasheet, query: string): boolean =>
  unitMatch(datasheet, query) !== null

/** The hint under a search result; empty if its name or role already shows why it matches. */
export const matchHint = (match: UnitMatch | null): string =>
  !match || match.kind === 'name' || match.kind === 'role' ? '' : match.label

/**
 * Finds datasheets that match a query. Each key is mapped to what matches, such as a keyword, or to "" if it is the
 * name or role.
 */
export function searchHints(
  datasheets: Iterable<readonly [key: string, datasheet: Datasheet | null | undefined]>,
  query: string,
): Map<string, string> {
  const hints = new Map<string, string>()
  for (const [key, datasheet] of query ? datasheets : []) {
    const match = datasheet && unitMatch(datasheet, query)
    if (match) hints.set(key, matchHint(match))
  }
  return hints
}

/** The first keyword with a word that starts with the query. */
export function keywordHit(datasheet: Datasheet, query: string): string | null {
  if (!query) return null
  const laterWord = ` ${query}`
  const { keywords, keywordWords } = searchTextsOf(datasheet)
  if (!keywordWords.includes(laterWord)) return null
  const hit = keywords.find(({ text }) => text.startsWith(query) || text.includes(laterWord))
  return hit ? tg(hit.label) : null
}

export function byListedPoints(datasheets: readonly Datasheet[]): Datasheet[] {
  const price = (datasheet: Datasheet): number =>
    datasheet.pointsTbd ? Number.MAX_VALUE : (datasheet.points ?? Number.MAX_VALUE)
  return [...datasheets].sort((a, b) => price(a) - price(b) || a.name.localeCompare(b.name))
}
