import { remember } from '@/basics/remember'
import { normalizeSearch } from '@/basics/searching'
import type { GlossaryEntry } from '@/i18n/glossary'
import { filterCodexView } from '@/w40k/data/codex'
import type { ArmyRule, Datasheet, Detachment, Enhancement, Faction, Stratagem } from '@/w40k/data/records'
import { keywordsOf } from '@/w40k/datasheets/editionKeywords'
import { offeredDetachments } from '@/w40k/lists/formats/patrols'
import { formerNameHit, keywordHit, searchText } from '@/w40k/lists/unitSearch'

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

/** An item that answers all terms is as good as the worst of its answers. */
export function globalSearch(factions: readonly Faction[], query: string): SearchResults {
  const terms = searchTerms(query)
  if (!terms.length) return NOTHING

  const units = createPile<Datasheet>()
  const detachments = createPile<Detachment>()
  const stratagems = createPile<Findable['stratagems']>()
  const enhancements = createPile<Findable['enhancements']>()
  const armyRules = createPile<ArmyRule>()
  const coreRules = createPile<GlossaryEntry>()

  for (const faction of factions) {
    for (const unit of filterCodexView(faction.units, 'current')) {
      const match = unitAnswer(unit, terms)
      if (match) units.add([unit.id, unit.name], unit, match, faction)
    }
    for (const rule of filterCodexView(faction.armyRules ?? [], 'current')) {
      const rank = rankOf(foldedRule(rule), terms)
      if (rank !== undefined) armyRules.add([rule.name, rule.description], rule, { rank }, faction)
    }
    for (const detachment of filterCodexView(offeredDetachments(faction, {}), 'current')) {
      const { name, rules = [], enhancements: relics = [], upgrades = [] } = detachment
      const match = detachmentAnswer(detachment, terms)
      const texts = rules.map(({ description }) => description)
      if (match) detachments.add([name, ...texts], detachment, match, faction)
      for (const stratagem of detachment.stratagems ?? []) {
        const rank = rankOf(foldedStratagem(stratagem), terms)
        if (rank === undefined) continue
        const item = { ...stratagem, detachment: name }
        stratagems.add([stratagem.name, name, stratagem.effect], item, { rank }, faction)
      }
      for (const enhancement of [...relics, ...upgrades]) {
        const rank = rankOf(foldedEnhancement(enhancement), terms)
        if (rank === undefined) continue
        const item = { ...enhancement, detachment: name }
        enhancements.add([enhancement.name, name, enhancement.text], item, { rank }, faction)
      }
    }
  }
  for (const entry of keywordsOf(factions[0]?.edition).entries()) {
    const rank = rankOf(foldedEntry(entry), terms)
    if (rank !== undefined) coreRules.add([entry.title], entry, { rank })
  }
  return {
    units: units.sorted(({ name }) => name),
    detachments: detachments.sorted(({ name }) => name),
    stratagems: stratagems.sorted(({ name }) => name),
    enhancements: enhancements.sorted(({ name }) => name),
    armyRules: armyRules.sorted(({ name }) => name),
    coreRules: coreRules.sorted(({ title }) => title),
  }
}

const NOTHING: SearchResults = {
  units: [],
  detachments: [],
  stratagems: [],
  enhancements: [],
  armyRules: [],
  coreRules: [],
}

const searchTerms = (query: string): string[] =>
  query
    .split(/[,;]/)
    .map(normalizeSearch)
    .filter((term) => term.length >= MIN_QUERY)

/** Texts in search form, folded once for each record. */
interface Folded {
  /** As stored, without its translation. */
  name: string
  bothNames: string
  text: string
}

const fold = (name: string, ...texts: (string | undefined)[]): Folded => ({
  name: normalizeSearch(name),
  bothNames: searchText(name),
  text: searchText(...texts),
})

const foldedUnit = remember(({ name }: Datasheet) => fold(name))
const foldedRule = remember(({ name, description }: ArmyRule) => fold(name, description))
const foldedStratagem = remember(({ name, when, target, effect }: Stratagem) =>
  fold(name, when, target, effect),
)
const foldedEnhancement = remember(({ name, text }: Enhancement) => fold(name, text))
const foldedEntry = remember(({ title }: GlossaryEntry) => fold(title))
const foldedDetachment = remember(({ name, rules = [] }: Detachment) => ({
  ...fold(name),
  rules: rules.map((rule) => ({ name: rule.name, text: searchText(rule.name, rule.description) })),
}))

function nameRank({ name, bothNames }: Folded, term: string): Rank | undefined {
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

const rankOf = (folded: Folded, terms: readonly string[]) =>
  worstRank(terms, (term) => nameRank(folded, term) ?? (folded.text.includes(term) ? 3 : undefined))

type Answer = Pick<SearchHit<unknown>, 'rank' | 'via'>

/** Abilities, weapons and roles find no datasheet: too many share them. */
function unitAnswer(unit: Datasheet, terms: readonly string[]): Answer | undefined {
  const reasons = new Set<string>()
  const rank = worstRank(terms, (term) => {
    const byName = nameRank(foldedUnit(unit), term)
    if (byName !== undefined) return byName
    const former = formerNameHit(unit, term)
    const reason = former ?? keywordHit(unit, term)
    if (reason === null) return undefined
    reasons.add(reason)
    return former === null ? 3 : 2
  })
  return rank === undefined ? undefined : { rank, via: [...reasons].join(' · ') || undefined }
}

function detachmentAnswer(detachment: Detachment, terms: readonly string[]): Answer | undefined {
  const folded = foldedDetachment(detachment)
  let via: string | undefined
  const rank = worstRank(terms, (term) => {
    const byName = nameRank(folded, term)
    if (byName !== undefined) return byName
    const rule = folded.rules.find(({ text }) => text.includes(term))
    via ||= rule?.name
    return rule && 3
  })
  return rank === undefined ? undefined : { rank, via }
}

/** Collects hits; what several armies share is one hit, with the best of its answers. */
function createPile<T>() {
  const hits = new Map<string, SearchHit<T>>()
  return {
    add(identity: readonly (string | undefined)[], item: T, answer: Answer, army?: Faction) {
      const key = identity.join('|')
      const known = hits.get(key)
      if (!known) {
        hits.set(key, { item, armies: army ? [army] : [], ...answer })
        return
      }
      if (army && !known.armies.includes(army)) known.armies.push(army)
      if (answer.rank < known.rank) Object.assign(known, { via: undefined }, answer)
    },
    sorted: (nameOf: (item: T) => string) =>
      [...hits.values()].sort((a, b) => a.rank - b.rank || nameOf(a.item).localeCompare(nameOf(b.item))),
  }
}
