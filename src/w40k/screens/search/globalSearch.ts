import { nameMatchesPlural, normalizeSearch } from '@/basics/searching'
import { type GlossaryEntry, glossaryKey } from '@/i18n/glossary'
import { filterCodexView } from '@/w40k/data/codex'
import type {
  ArmyRule,
  Datasheet,
  Detachment,
  EditionId,
  Enhancement,
  Faction,
  Stratagem,
} from '@/w40k/data/records'
import { keywordsOf } from '@/w40k/datasheets/editionKeywords'
import { offeredDetachments } from '@/w40k/lists/formats/patrols'
import { memoByRecord } from '@/w40k/lists/memo'
import { formerNameHit, keywordHit, searchText, searchTextsOf } from '@/w40k/lists/unitSearch'

/** What a search can find. */
export interface SearchableKinds {
  units: Datasheet
  detachments: Detachment
  stratagems: Stratagem & InDetachment
  enhancements: Enhancement & InDetachment
  armyRules: ArmyRule
  coreRules: GlossaryEntry
}

interface InDetachment {
  detachment: string
}

export interface SearchHit<T> {
  item: T
  /** The armies whose records match, in the edition's order. */
  armies: Faction[]
  rank: Rank
  /** Why the search found the record, if its name doesn't show it. */
  reasons: readonly string[]
}

export type SearchResults = { [Kind in keyof SearchableKinds]: SearchHit<SearchableKinds[Kind]>[] }

/**
 * How well a record matches. 0: its name begins with the term; 1: a word of the name does; 2: the name contains the
 * term elsewhere; 3: only the text contains it.
 */
type Rank = 0 | 1 | 2 | 3

/** Minimum length of a search term. Shorter ones are ignored. */
export const MIN_QUERY = 2

/** Finds the records that match all terms. */
export interface SearchIndex {
  /** Adds the texts of an army to the search. */
  add: (faction: Faction) => void
  find: (query: string) => SearchResults
}

export function createSearchIndex(edition: EditionId): SearchIndex {
  const units = createRecordIndex<Datasheet>()
  const detachments = createRecordIndex<Detachment>()
  const stratagems = createRecordIndex<SearchableKinds['stratagems']>()
  const enhancements = createRecordIndex<SearchableKinds['enhancements']>()
  const armyRules = createRecordIndex<ArmyRule>()
  const coreRules = createRecordIndex<GlossaryEntry>()
  for (const entry of keywordsOf(edition).entries())
    coreRules.add([entry.title], entry, textsOfGlossaryEntry(entry))

  function add(faction: Faction) {
    for (const unit of filterCodexView(faction.units, 'current')) {
      units.add([unit.id, unit.name], unit, textsOfUnit(unit), faction)
    }
    for (const rule of filterCodexView(faction.armyRules ?? [], 'current')) {
      armyRules.add([rule.name, rule.description], rule, textsOfRule(rule), faction)
    }
    for (const detachment of filterCodexView(offeredDetachments(faction, {}), 'current')) {
      const {
        name,
        rules = [],
        stratagems: ploys = [],
        enhancements: relics = [],
        upgrades = [],
      } = detachment
      const texts = rules.map(({ description }) => description)
      detachments.add([name, ...texts], detachment, textsOfDetachment(detachment), faction)
      for (const stratagem of ploys) {
        const item = { ...stratagem, detachment: name }
        stratagems.add([stratagem.name, name, stratagem.effect], item, textsOfStratagem(stratagem), faction)
      }
      for (const enhancement of [...relics, ...upgrades]) {
        const item = { ...enhancement, detachment: name }
        enhancements.add(
          [enhancement.name, name, enhancement.text],
          item,
          textsOfEnhancement(enhancement),
          faction,
        )
      }
    }
  }

  function find(query: string): SearchResults {
    const terms = searchTerms(query)
    return {
      units: units.find(terms),
      detachments: detachments.find(terms),
      stratagems: stratagems.find(terms),
      enhancements: enhancements.find(terms),
      armyRules: armyRules.find(terms),
      // Ignore the value that cards print with a core rule, as in "Melta 2".
      coreRules: coreRules.find(terms.map(glossaryKey)),
    }
  }
  return { add, find }
}

const searchTerms = (query: string): string[] =>
  query
    .split(/[,;]/)
    .map(normalizeSearch)
    .filter((term) => term.length >= MIN_QUERY)

/** How well a text matches, and the reason to show. */
interface Match {
  rank: Rank
  reason?: string
}

/** A record's texts, normalised for searching. Shared by all armies that have the same record. */
interface RecordTexts {
  /** As stored, without its translation. */
  name: string
  bothNames: string
  /** All texts by which the record can be found. */
  everything: string
  /** Called for terms that are in the record's texts, but not in its name. */
  inTexts: (term: string) => Match | undefined
}

const IN_TEXT: Match = { rank: 3 }

function recordTexts(
  name: string,
  texts: readonly string[],
  inTexts: RecordTexts['inTexts'] = () => IN_TEXT,
): RecordTexts {
  const bothNames = searchText(name)
  return { name: normalizeSearch(name), bothNames, everything: [bothNames, ...texts].join('|'), inTexts }
}

const textsOfRule = memoByRecord(({ name, description }: ArmyRule) =>
  recordTexts(name, [searchText(description)]),
)
const textsOfStratagem = memoByRecord(({ name, when, target, effect }: Stratagem) =>
  recordTexts(name, [searchText(when, target, effect)]),
)
const textsOfEnhancement = memoByRecord(({ name, text }: Enhancement) =>
  recordTexts(name, [searchText(text)]),
)
const textsOfGlossaryEntry = memoByRecord(({ title }: GlossaryEntry) => recordTexts(title, []))

/** Datasheets aren't searched by ability, weapon or role, since too many units share them. */
const textsOfUnit = memoByRecord((unit: Datasheet) => {
  const { formerNames, keywordWords } = searchTextsOf(unit)
  return recordTexts(unit.name, [...formerNames.map(({ text }) => text), keywordWords], (term) => {
    const former = formerNameHit(unit, term)
    if (former) return { rank: 2, reason: former }
    const keyword = keywordHit(unit, term)
    return keyword ? { rank: 3, reason: keyword } : undefined
  })
})

const textsOfDetachment = memoByRecord(({ name, rules = [] }: Detachment) => {
  const texts = rules.map((rule) => searchText(rule.name, rule.description))
  return recordTexts(name, texts, (term) => ({
    rank: 3,
    reason: rules[texts.findIndex((text) => text.includes(term))]?.name,
  }))
})

function nameRank({ name, bothNames }: RecordTexts, term: string): Rank | undefined {
  if (name.startsWith(term)) return 0
  if (!bothNames.includes(term)) return nameMatchesPlural(bothNames, term) ? 2 : undefined
  return name.split(' ').some((word) => word.startsWith(term)) ? 1 : 2
}

type RecordMatch = Pick<SearchHit<unknown>, 'rank' | 'reasons'>

/** Matches a record against all terms. The worst match decides its rank. */
function matchRecord(sought: RecordTexts, terms: readonly string[]): RecordMatch | undefined {
  const { everything, bothNames } = sought
  // A quick check first, since few records contain all terms.
  if (!terms.every((term) => everything.includes(term) || nameMatchesPlural(bothNames, term)))
    return undefined
  let worst: Rank = 0
  const reasons = new Set<string>()
  for (const term of terms) {
    const byName = nameRank(sought, term)
    const match = byName === undefined ? sought.inTexts(term) : { rank: byName }
    if (!match) return undefined
    if (match.rank > worst) worst = match.rank
    if (match.reason) reasons.add(match.reason)
  }
  return { rank: worst, reasons: [...reasons] }
}

/** One army's copy of a record. */
interface RecordCopy<T> {
  item: T
  sought: RecordTexts
  army?: Faction
}

/** All armies' copies of the same record, which make a single search result. */
type RecordCopies<T> = [RecordCopy<T>, ...RecordCopy<T>[]]

/**
 * Sorts alphabetically. Not by `localeCompare`, which calls into the phone's system each time and is slow for thousands
 * of names.
 */
const byName = ([{ sought: a }]: RecordCopies<unknown>, [{ sought: b }]: RecordCopies<unknown>) =>
  a.name < b.name ? -1 : Number(a.name > b.name)

/** An index of all records of one kind, such as units. A record that several armies have gives a single hit. */
function createRecordIndex<T>() {
  const records = new Map<string, RecordCopies<T>>()
  let sorted: RecordCopies<T>[] | undefined
  let latest: { terms: readonly string[]; found: RecordCopies<T>[] } | undefined
  return {
    add(identity: readonly (string | undefined)[], item: T, sought: RecordTexts, army?: Faction) {
      sorted = latest = undefined
      const key = identity.join('|')
      const copy = { item, sought, army }
      const knownCopies = records.get(key)
      if (knownCopies) knownCopies.push(copy)
      else records.set(key, [copy])
    },
    find(terms: readonly string[]): SearchHit<T>[] {
      if (!terms.length) return []
      sorted ??= [...records.values()].sort(byName)
      // If the player has only added letters, every match is among the previous results.
      const among = latest?.terms.every((term, at) => terms[at]?.startsWith(term)) ? latest.found : sorted
      const hits: SearchHit<T>[] = []
      const found: RecordCopies<T>[] = []
      for (const candidate of among) {
        const hit = hitOf(candidate, terms)
        if (!hit) continue
        found.push(candidate)
        hits.push(hit)
      }
      latest = { terms, found }
      return hits.sort((a, b) => a.rank - b.rank)
    },
  }
}

/** Combines all armies' copies of a record into one search hit: the best match, with the armies whose copy matches. */
function hitOf<T>(copies: readonly RecordCopy<T>[], terms: readonly string[]): SearchHit<T> | undefined {
  let hit: SearchHit<T> | undefined
  let asked: RecordTexts | undefined
  let answer: RecordMatch | undefined
  for (const { item, sought, army } of copies) {
    if (sought !== asked) {
      asked = sought
      answer = matchRecord(sought, terms)
    }
    if (!answer) continue
    hit ??= { item, armies: [], ...answer }
    if (army && !hit.armies.includes(army)) hit.armies.push(army)
    if (answer.rank < hit.rank) Object.assign(hit, answer)
  }
  return hit
}
