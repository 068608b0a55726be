import { foldName } from '@/basics/names'
import { remember } from '@/basics/remember'
import { CODEX_SUFFIX, codexBaseName } from '@/w40k/data/codex'
import type { Datasheet, Faction } from '@/w40k/data/records'
import { type KeywordCondition, keywordCondHolds, keywordCondPhrase } from '../rules/keywordConditions'
import { parseLeaderText } from './leaderText'

/** Whom a Leader text allows its character to lead. */
export interface LeaderResolution {
  names: string[]
  keywords: string[][]
  /** The lines that the datasheet lists. */
  display: string[]
}

/** Entries that match no unit by name. */
const LEADER_ALIASES = new Map([
  ['chaos-space-marines', new Map([['raiders', ['Red Corsairs Raiders']]])],
  ['deathwatch', new Map([['terminator squad', ['Deathwatch Terminator Squad']]])],
])

const SHARED_KEYWORD =
  /^(?:.*?:\s*)?(.*?)\s+units?\s*(?:\(excluding\s+([^)]*)\))?\s*(?:which|that) share one of (?:the following|these) keywords with this model:?\s*(.*?)\.?$/i
const EXCLUDING = /^(.*?)\s*\(excluding\s+(.*)\)$/i

/** Words that no unit of the faction carries could name nobody in it. */
const keywordsOfUnits = remember(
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

/** Takes the longest known keyword at each step; a phrase with an unknown word has none. */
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

const leaderLists = remember((units: Datasheet[]) =>
  units.flatMap(({ abilities }) =>
    abilities
      .filter(({ name }) => foldName(name) === 'leader')
      .map(({ description }) => new Set(parseLeaderText(description ?? '').map(foldName))),
  ),
)

/** "Squad with Jump Packs" goes with "Squad" where every Leader ability names both. */
function namedTogether(name: string, units: Datasheet[]): string[] {
  const lists = leaderLists(units).filter((list) => list.has(foldName(name)))
  if (!lists.length) return []
  return units
    .filter((unit) => !unit.codexPreview && foldName(unit.name).startsWith(`${foldName(name)} with `))
    .map((unit) => unit.name)
    .filter((other) => lists.every((list) => list.has(foldName(other))))
}

export function resolveCrucibleLeader(
  text: string,
  ownKeywords: readonly string[],
  faction: Faction,
  factions: Faction[],
): LeaderResolution {
  const found: LeaderResolution = { names: [], keywords: [], display: [] }
  const units = faction.units ?? []
  const current = units.filter((unit) => !unit.codexPreview)

  const show = (line: string) => {
    if (!found.display.includes(line)) found.display.push(line)
  }
  const addNames = (names: readonly string[], shown: string) => {
    for (const name of names) {
      const codexName = name + CODEX_SUFFIX
      const both = units.some((unit) => unit.name === codexName) ? [name, codexName] : [name]
      found.names.push(...both.filter((each) => !found.names.includes(each)))
    }
    show(shown)
  }
  const addCondition = (cond: string[]) => {
    const same = (other: KeywordCondition) => other.map(foldName).join('|') === cond.map(foldName).join('|')
    if (found.keywords.some(same)) return
    found.keywords.push(cond)
    show(keywordCondPhrase(cond, 'Any'))
  }
  const unitNamed = (entry: string, namesOf: (unit: Datasheet) => readonly string[]) => {
    for (const variant of nameVariants(entry).map(foldName)) {
      const unit = current.find((each) => namesOf(each).some((name) => foldName(name) === variant))
      if (unit) return unit
    }
    return undefined
  }
  const unitsWithKeyword = (entry: string): Datasheet[] => {
    const opening = `${foldName(faction.name)} `
    const rest = foldName(entry).startsWith(opening) ? entry.slice(opening.length) : undefined
    const candidates = rest ? [rest, ...nameVariants(rest)] : nameVariants(entry)
    for (const candidate of candidates.map(foldName)) {
      const carrying = current.filter(
        (unit) => !isCharacter(unit) && foldedKeywords(unit).includes(candidate),
      )
      if (carrying.length) return carrying
    }
    return []
  }
  const placeCondition = (phrase: string, excluded: string[]) => {
    const wanted = keywordsIn(phrase, faction, factions)
    if (!wanted.length) return
    const folded = [...wanted.map(foldName), ...excluded.map((term) => `!${foldName(term)}`)]
    const met = units.some((unit) => !isCharacter(unit) && keywordCondHolds(folded, foldedKeywords(unit)))
    if (met) addCondition([...wanted, ...excluded.map((term) => `!${term}`)])
  }
  const place = (entry: string) => {
    const [, base, excluded] = EXCLUDING.exec(entry) ?? []
    if (base !== undefined) return placeCondition(base, itemsOf(excluded))
    const named = unitNamed(entry, ({ name }) => [name])
    if (named) {
      for (const name of [named.name, ...namedTogether(named.name, units)]) addNames([name], name)
      return
    }
    const renamed = unitNamed(entry, ({ legacyNames = [] }) => legacyNames)
    if (renamed) return addNames([renamed.name], entry)
    const alias = LEADER_ALIASES.get(faction.id)?.get(foldName(entry))
    if (alias) return addNames(alias, entry)
    const carrying = unitsWithKeyword(entry)
    const [first] = carrying
    if (!first) return placeCondition(entry, [])
    const names = carrying.map(({ name }) => codexBaseName(name))
    addNames(names, carrying.length > 1 ? entry : first.name)
  }

  if (!text.trim()) return found
  const shared = SHARED_KEYWORD.exec(text.replace(/\s+/g, ' ').trim())
  if (!shared) {
    for (const entry of parseLeaderText(text)) place(entry)
    return found
  }
  const [, phrase = '', excluded, list] = shared
  const wanted = keywordsIn(phrase, faction, factions)
  const own = new Set(ownKeywords.map(foldName))
  for (const keyword of wanted.length ? itemsOf(list) : []) {
    if (own.has(foldName(keyword))) {
      addCondition([keyword, ...wanted, ...itemsOf(excluded).map((term) => `!${term}`)])
    }
  }
  return found
}

export function crucibleLeaderText({ display }: LeaderResolution, noun: 'model' | 'unit' = 'model'): string {
  if (!display.length) return ''
  return [`This ${noun} can lead any one of these units:`, ...display.map((line) => `• ${line}`)].join('\n')
}
