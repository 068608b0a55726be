import { memoize } from '@/basics/memoize'
import { foldName } from '@/basics/names'
import { CODEX_SUFFIX, codexBaseName } from '@/w40k/data/codex'
import type { Datasheet, Faction } from '@/w40k/data/records'
import { keywordCondHolds, keywordCondPhrase } from '../rules/keywordConditions'
import { parseLeaderText } from './leaderText'

/** The units that a Leader text allows its character to lead. */
export interface LeaderResolution {
  names: string[]
  keywords: string[][]
  /** The units as displayed, such as "Any INFANTRY unit". */
  display: string[]
}

/** Names in Leader texts that match no unit, with the units that they mean. */
const LEADER_ALIASES = new Map([
  ['chaos-space-marines', new Map([['raiders', ['Red Corsairs Raiders']]])],
  ['deathwatch', new Map([['terminator squad', ['Deathwatch Terminator Squad']]])],
])

const SHARED_KEYWORD =
  /^(?:.*?:\s*)?(.*?)\s+units?\s*(?:\(excluding\s+([^)]*)\))?\s*(?:which|that) share one of (?:the following|these) keywords with this model:?\s*(.*?)\.?$/i
const EXCLUDING = /^(.*?)\s*\(excluding\s+(.*)\)$/i

/** Keywords of the faction's units: a word that isn't among them can't refer to any unit. */
const keywordsOfUnits = memoize(
  (units: Datasheet[]) => new Set(units.flatMap(({ keywords }) => keywords.map(foldName))),
)

const withoutUnit = (text: string): string => text.replace(/\s+units?$/i, '').trim()
const itemsOf = (list = ''): string[] =>
  list
    .split(/,\s*|\s+(?:and|or)\s+/i)
    .map(withoutUnit)
    .filter(Boolean)

function nameVariants(entry: string): string[] {
  const base = withoutUnit(entry)
  const single = base.slice(0, -1)
  const others = /s$/i.test(base) ? [single, `${single} Squad`] : [`${base}s`]
  return [base, ...others, `${base} Squad`]
}

/** Splits a phrase into known keywords, the longest first. Empty if one of its words is unknown. */
function keywordsIn(phrase: string, faction: Faction, factions: Faction[]): string[] {
  const known = keywordsOfUnits(faction.units ?? [])
  const factionNames = new Set(factions.map(({ name }) => foldName(name)))
  const isKnown = (phrase: string) => known.has(foldName(phrase)) || factionNames.has(foldName(phrase))
  const words = withoutUnit(phrase).split(/\s+/)
  const keywords: string[] = []
  for (let start = 0; start < words.length; ) {
    let end = words.length
    while (end > start && !isKnown(words.slice(start, end).join(' '))) end--
    if (end === start) return []
    keywords.push(words.slice(start, end).join(' '))
    start = end
  }
  return keywords.filter((keyword) => foldName(keyword) !== foldName(faction.name))
}

const foldedKeywords = (unit: Datasheet): string[] => unit.keywords.map(foldName)
const isCharacter = (unit: Datasheet): boolean => foldedKeywords(unit).includes('character')

const leaderLists = memoize((units: Datasheet[]) =>
  units.flatMap(({ abilities }) =>
    abilities
      .filter(({ name }) => foldName(name) === 'leader')
      .map(({ description }) => new Set(parseLeaderText(description ?? '').map(foldName))),
  ),
)

/** Variants that every Leader of the unit can lead too: "Squad with Jump Packs" for "Squad". */
function namedTogether(name: string, units: Datasheet[]): string[] {
  const lists = leaderLists(units).filter((list) => list.has(foldName(name)))
  if (!lists.length) return []
  return units
    .filter((unit) => !unit.codexPreview && foldName(unit.name).startsWith(`${foldName(name)} with `))
    .map((unit) => unit.name)
    .filter((other) => lists.every((list) => list.has(foldName(other))))
}

/** The faction whose text is read, and all factions of its edition. */
interface Book {
  faction: Faction
  factions: Faction[]
}

/** What an entry of a Leader text refers to: units, as the datasheet lists them, or a keyword condition. */
type Reference = { names: readonly string[]; shown: string } | { condition: string[] }

const unitsOf = ({ faction }: Book): Datasheet[] => faction.units ?? []
const currentUnits = (book: Book) => unitsOf(book).filter((unit) => !unit.codexPreview)

function unitNamed(
  entry: string,
  book: Book,
  namesOf: (unit: Datasheet) => readonly string[],
): Datasheet | undefined {
  for (const variant of nameVariants(entry).map(foldName)) {
    const unit = currentUnits(book).find((each) => namesOf(each).some((name) => foldName(name) === variant))
    if (unit) return unit
  }
  return undefined
}

function unitsWithKeyword(entry: string, book: Book): Datasheet[] {
  const opening = `${foldName(book.faction.name)} `
  const rest = foldName(entry).startsWith(opening) ? entry.slice(opening.length) : undefined
  const candidates = rest ? [rest, ...nameVariants(rest)] : nameVariants(entry)
  for (const candidate of candidates.map(foldName)) {
    const carrying = currentUnits(book).filter(
      (unit) => !isCharacter(unit) && foldedKeywords(unit).includes(candidate),
    )
    if (carrying.length) return carrying
  }
  return []
}

/** Reads a keyword condition; empty if no unit of the faction meets it. */
function conditionIn(phrase: string, excluded: readonly string[], book: Book): Reference[] {
  const wanted = keywordsIn(phrase, book.faction, book.factions)
  const condition = [...wanted, ...excluded.map((term) => `!${term}`)]
  const folded = [...wanted.map(foldName), ...excluded.map((term) => `!${foldName(term)}`)]
  const met = unitsOf(book).some(
    (unit) => !isCharacter(unit) && keywordCondHolds(folded, foldedKeywords(unit)),
  )
  return wanted.length && met ? [{ condition }] : []
}

/** Reads an entry as a unit's name, else as a former name, else as keywords. */
function readEntry(entry: string, book: Book): Reference[] {
  const [, base, excluded] = EXCLUDING.exec(entry) ?? []
  if (base !== undefined) return conditionIn(base, itemsOf(excluded), book)
  const named = unitNamed(entry, book, ({ name }) => [name])
  if (named) {
    const names = [named.name, ...namedTogether(named.name, unitsOf(book))]
    return names.map((name) => ({ names: [name], shown: name }))
  }
  const renamed = unitNamed(entry, book, ({ legacyNames = [] }) => legacyNames)
  if (renamed) return [{ names: [renamed.name], shown: entry }]
  const alias = LEADER_ALIASES.get(book.faction.id)?.get(foldName(entry))
  if (alias) return [{ names: alias, shown: entry }]
  const carrying = unitsWithKeyword(entry, book)
  const [first] = carrying
  if (!first) return conditionIn(entry, [], book)
  const names = carrying.map(({ name }) => codexBaseName(name))
  return [{ names, shown: carrying.length > 1 ? entry : first.name }]
}

/** Reads "… units which share one of these keywords with this model: A, B". */
function readShared(match: RegExpExecArray, ownKeywords: readonly string[], book: Book): Reference[] {
  const [, phrase = '', excluded, list] = match
  const wanted = keywordsIn(phrase, book.faction, book.factions)
  if (!wanted.length) return []
  const own = new Set(ownKeywords.map(foldName))
  const barred = itemsOf(excluded).map((term) => `!${term}`)
  return itemsOf(list)
    .filter((keyword) => own.has(foldName(keyword)))
    .map((keyword) => ({ condition: [keyword, ...wanted, ...barred] }))
}

export function resolveCrucibleLeader(
  text: string,
  ownKeywords: readonly string[],
  faction: Faction,
  factions: Faction[],
): LeaderResolution {
  const book = { faction, factions }
  const shared = SHARED_KEYWORD.exec(text.replace(/\s+/g, ' ').trim())
  const references = shared
    ? readShared(shared, ownKeywords, book)
    : parseLeaderText(text).flatMap((entry) => readEntry(entry, book))

  const unitNames = new Set(unitsOf(book).map(({ name }) => name))
  const names = new Set<string>()
  const conditions = new Map<string, string[]>()
  const display = new Set<string>()
  for (const reference of references) {
    if ('condition' in reference) {
      const key = reference.condition.map(foldName).join('|')
      if (conditions.has(key)) continue
      conditions.set(key, reference.condition)
      display.add(keywordCondPhrase(reference.condition, 'Any'))
      continue
    }
    display.add(reference.shown)
    for (const name of reference.names) {
      names.add(name)
      if (unitNames.has(name + CODEX_SUFFIX)) names.add(name + CODEX_SUFFIX)
    }
  }
  return { names: [...names], keywords: [...conditions.values()], display: [...display] }
}

export function crucibleLeaderText({ display }: LeaderResolution, noun: 'model' | 'unit' = 'model'): string {
  if (!display.length) return ''
  return [`This ${noun} can lead any one of these units:`, ...display.map((line) => `• ${line}`)].join('\n')
}
