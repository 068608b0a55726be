import { remember } from '@/basics/remember'
import { normalizeSearch } from '@/basics/searching'
import type { GlossaryEntry } from '@/i18n/glossary'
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
import { foldedSheet, formerNameHit, keywordHit, searchText } from '@/w40k/lists/unitSearch'

/** What a search can find. */
export interface Findable {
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
  /** Where it was found, in the edition's order. */
  armies: Faction[]
  rank: Rank
  /** Why it is there, where its name doesn't tell. */
  via?: string
}

export type SearchResults = { [Kind in keyof Findable]: SearchHit<Findable[Kind]>[] }

/** 0: the name begins with the term; 1: one of its words does; 2: it holds the term otherwise; 3: only the text does. */
type Rank = 0 | 1 | 2 | 3

/** The shortest term that is searched for. */
export const MIN_QUERY = 2

/** Finds what answers all terms; an item is as good as the worst of its answers. */
export interface Search {
  /** Puts the texts of an army among those that are searched. */
  add: (faction: Faction) => void
  find: (query: string) => SearchResults
}

export function createSearch(edition: EditionId): Search {
  const units = createShelf<Datasheet>(nameOf)
  const detachments = createShelf<Detachment>(nameOf)
  const stratagems = createShelf<Findable['stratagems']>(nameOf)
  const enhancements = createShelf<Findable['enhancements']>(nameOf)
  const armyRules = createShelf<ArmyRule>(nameOf)
  const coreRules = createShelf<GlossaryEntry>(({ title }) => title)
  for (const entry of keywordsOf(edition).entries()) coreRules.add([entry.title], entry, soughtEntry(entry))

  function add(faction: Faction) {
    for (const unit of filterCodexView(faction.units, 'current')) {
      units.add([unit.id, unit.name], unit, soughtUnit(unit), faction)
    }
    for (const rule of filterCodexView(faction.armyRules ?? [], 'current')) {
      armyRules.add([rule.name, rule.description], rule, soughtRule(rule), faction)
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
      detachments.add([name, ...texts], detachment, soughtDetachment(detachment), faction)
      for (const stratagem of ploys) {
        const item = { ...stratagem, detachment: name }
        stratagems.add([stratagem.name, name, stratagem.effect], item, soughtStratagem(stratagem), faction)
      }
      for (const enhancement of [...relics, ...upgrades]) {
        const item = { ...enhancement, detachment: name }
        enhancements.add(
          [enhancement.name, name, enhancement.text],
          item,
          soughtEnhancement(enhancement),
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
      coreRules: coreRules.find(terms),
    }
  }
  return { add, find }
}

const nameOf = ({ name }: { name: string }) => name

/** A phone asks its system for each `localeCompare`, and a short word finds thousands of names. */
const byCode = (a: string, b: string) => (a < b ? -1 : Number(a > b))

const searchTerms = (query: string): string[] =>
  query
    .split(/[,;]/)
    .map(normalizeSearch)
    .filter((term) => term.length >= MIN_QUERY)

/** A name in search form. */
interface FoldedName {
  /** As stored, without its translation. */
  name: string
  bothNames: string
}

interface Folded extends FoldedName {
  /** All texts in which a record can be found. */
  everything: string
}

function fold(name: string, ...texts: (string | undefined)[]): Folded {
  const bothNames = searchText(name)
  return { name: normalizeSearch(name), bothNames, everything: joined(bothNames, searchText(...texts)) }
}

const joined = (...texts: string[]) => texts.join('|')

function nameRank({ name, bothNames }: FoldedName, term: string): Rank | undefined {
  if (name.startsWith(term)) return 0
  if (!bothNames.includes(term)) return undefined
  return name.split(' ').some((word) => word.startsWith(term)) ? 1 : 2
}

function worstRank(terms: readonly string[], rank: (term: string) => Rank | undefined): Rank | undefined {
  let worst: Rank = 0
  for (const term of terms) {
    const next = rank(term)
    if (next === undefined) return undefined
    if (next > worst) worst = next
  }
  return worst
}

type Answer = Pick<SearchHit<unknown>, 'rank' | 'via'>

/** A record as it is searched. Armies that share the record share this, too. */
interface Sought extends Pick<Folded, 'everything'> {
  /** Asked only for terms that are among its texts, which few records have. */
  answer: (terms: readonly string[]) => Answer | undefined
}

const soughtBy = <R extends object>(fold: (record: R) => Folded) =>
  remember((record: R): Sought => {
    const folded = fold(record)
    return {
      everything: folded.everything,
      answer(terms) {
        const rank = worstRank(terms, (term) => nameRank(folded, term) ?? 3)
        return rank === undefined ? undefined : { rank }
      },
    }
  })

const soughtRule = soughtBy(({ name, description }: ArmyRule) => fold(name, description))
const soughtStratagem = soughtBy(({ name, when, target, effect }: Stratagem) =>
  fold(name, when, target, effect),
)
const soughtEnhancement = soughtBy(({ name, text }: Enhancement) => fold(name, text))
const soughtEntry = soughtBy(({ title }: GlossaryEntry) => fold(title))

/** Abilities, weapons and roles find no datasheet: too many share them. */
const soughtUnit = remember((unit: Datasheet): Sought => {
  const { name: bothNames, formerNames, keywordWords } = foldedSheet(unit)
  const folded = { name: normalizeSearch(unit.name), bothNames }
  return {
    everything: joined(bothNames, ...formerNames.map(({ text }) => text), keywordWords),
    answer(terms) {
      const reasons = new Set<string>()
      const rank = worstRank(terms, (term) => {
        const byName = nameRank(folded, term)
        if (byName !== undefined) return byName
        const former = formerNameHit(unit, term)
        const reason = former ?? keywordHit(unit, term)
        if (reason === null) return undefined
        reasons.add(reason)
        return former === null ? 3 : 2
      })
      return rank === undefined ? undefined : { rank, via: [...reasons].join(' · ') || undefined }
    },
  }
})

const soughtDetachment = remember(({ name, rules = [] }: Detachment): Sought => {
  const folded = fold(name)
  const texts = rules.map((rule) => ({ name: rule.name, text: searchText(rule.name, rule.description) }))
  return {
    everything: joined(folded.everything, ...texts.map(({ text }) => text)),
    answer(terms) {
      let via: string | undefined
      const rank = worstRank(terms, (term) => {
        const byName = nameRank(folded, term)
        if (byName !== undefined) return byName
        via ||= texts.find(({ text }) => text.includes(term))?.name
        return 3
      })
      return rank === undefined ? undefined : { rank, via }
    },
  }
})

/** A record as one army has it. */
interface Print<T> {
  item: T
  sought: Sought
  army?: Faction
}

/** All records of one kind. What several armies have is one thing here, and one hit. */
function createShelf<T>(nameOf: (item: T) => string) {
  const things = new Map<string, Print<T>[]>()
  let latest: { terms: readonly string[]; found: Print<T>[][] } | undefined
  return {
    add(identity: readonly (string | undefined)[], item: T, sought: Sought, army?: Faction) {
      latest = undefined
      const key = identity.join('|')
      const print = { item, sought, army }
      const prints = things.get(key)
      if (prints) prints.push(print)
      else things.set(key, [print])
    },
    find(terms: readonly string[]): SearchHit<T>[] {
      if (!terms.length) return []
      // Whoever types on looks for less, and finds it among what was found last.
      const among = latest?.terms.every((term, at) => terms[at]?.startsWith(term))
        ? latest.found
        : things.values()
      const hits: SearchHit<T>[] = []
      const found: Print<T>[][] = []
      for (const prints of among) {
        const hit = hitAmong(prints, terms)
        if (!hit) continue
        found.push(prints)
        hits.push(hit)
      }
      latest = { terms, found }
      return hits.sort((a, b) => a.rank - b.rank || byCode(nameOf(a.item), nameOf(b.item)))
    },
  }
}

/** Names the armies whose record answers, with the best of the answers. */
function hitAmong<T>(prints: readonly Print<T>[], terms: readonly string[]): SearchHit<T> | undefined {
  let hit: SearchHit<T> | undefined
  let asked: Sought | undefined
  let answer: Answer | undefined
  for (const { item, sought, army } of prints) {
    if (sought !== asked) {
      asked = sought
      answer = terms.every((term) => sought.everything.includes(term)) ? sought.answer(terms) : undefined
    }
    if (!answer) continue
    hit ??= { item, armies: [], ...answer }
    if (army && !hit.armies.includes(army)) hit.armies.push(army)
    if (answer.rank < hit.rank) Object.assign(hit, { via: undefined }, answer)
  }
  return hit
}
