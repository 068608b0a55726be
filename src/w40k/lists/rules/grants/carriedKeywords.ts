/*
 * Works out which keywords a unit has once its wargear and its fielded models are counted. Texts
 * of picked options, fixed abilities and abilities named like an item are searched for sentences
 * that give or take a keyword; the outcome is gathered as gains and losses and then applied to a
 * copy of the datasheet. Keywords that belong to single models are handled apart, by checking
 * which models the loadout puts on the table. Functions that change a datasheet hand back the same
 * object when nothing differs.
 */
import { groupBy } from '@/basics/grouping'
import { memoize } from '@/basics/memoize'
import { lowerKey, norm, straightQuotes } from '@/basics/names'
import type { Datasheet, ModelKeyword } from '@/w40k/data/records'
import { modelAlloc } from '../../loadout/composition'
import { unitLoadout } from '../../loadout/defaults'
import { optKey } from '../../loadout/nameKeys'
import { rosterShape, unitSizeAtTier } from '../../loadout/unitSizes'
import type { UnitComp, WargearPick } from '../../records'
import { sentencesIn } from '../phrases'

export interface KeywordChanges {
  gains: string[]
  losses: string[]
}

/**
 * Shared by all callers that find no change, so its arrays must not be modified.
 */
const NO_KEYWORD_CHANGES: KeywordChanges = { gains: [], losses: [] }

/**
 * The sentence has to start with its subject. "Models in the bearer's unit have the Fly keyword"
 * is therefore not read as a change to the bearer.
 */
const BEARER = /^(?:the bearer|the equipped model|this model|it)\b/i
/**
 * The lookahead is tested at each letter and stops the run at a new article, verb or "ability". In
 * "The bearer has the Scouts ability and gains the Fly keyword" the run after "has the" fails at
 * "ability", and only "Fly" is captured.
 */
const KEYWORD_RUN =
  "((?:(?!\\b(?:the|has|have|gains?|loses?|ability|abilities)\\b)[A-Za-z' \\-])+?)\\s+keywords?\\b"
const GAIN = new RegExp(`\\b(?:has|have|gains?)\\s+the\\s+${KEYWORD_RUN}`, 'gi')
const LOSS = new RegExp(`\\bloses?\\s+the\\s+${KEYWORD_RUN}`, 'gi')
const CONDITION = /\b(?:while|if|unless|each time|at the start of|at the end of|when|once per|until)\b/i

const titleKeyword = (text: string) =>
  norm(text).replace(
    /(^|[\s-])([a-z])/g,
    (_, before: string, letter: string) => before + letter.toUpperCase(),
  )

function keywordsNamed(sentence: string, form: RegExp): string[] {
  // Only the words before the match are tested: "The bearer, while leading a unit, has the Fly
  // keyword" gives nothing.
  return [...sentence.matchAll(form)]
    .filter((match) => !CONDITION.test(sentence.slice(0, match.index)))
    .flatMap((match) => (match[1] ?? '').split(/,|\band\b/))
    .map(titleKeyword)
    .filter(Boolean)
}

/** The keywords that a text gives to its bearer, or takes from it, without a condition. */
export function keywordChangesIn(text: string): KeywordChanges {
  if (!/keyword/i.test(text)) return NO_KEYWORD_CHANGES
  // The keyword pattern accepts only the straight apostrophe, so curly ones are replaced first.
  const sentences = sentencesIn(straightQuotes(text))
    .map((sentence) => sentence.trim())
    .filter((sentence) => BEARER.test(sentence))
  return {
    gains: sentences.flatMap((sentence) => keywordsNamed(sentence, GAIN)),
    losses: sentences.flatMap((sentence) => keywordsNamed(sentence, LOSS)),
  }
}

/**
 * Drops a closing note in brackets, then a leading count, so that "2 grenades (one use)" and
 * "grenades" get the same key.
 */
const itemKey = (name: string) => lowerKey(name.replace(/\s*\([^()]*\)\s*$/, '')).replace(/^\d+ +/, '')

/** A set of keywords that ignores letter case and keeps the first spelling. */
class KeywordSet {
  private readonly forms = new Map<string, string>()
  add(keyword: string): void {
    const key = lowerKey(keyword)
    if (!this.forms.has(key)) this.forms.set(key, keyword)
  }
  has(keyword: string): boolean {
    return this.forms.has(lowerKey(keyword))
  }
  get list(): string[] {
    return [...this.forms.values()]
  }
}

const abilitiesByItem = memoize(({ abilities }: Datasheet) => groupBy(abilities, ({ name }) => itemKey(name)))

/**
 * A gain counts as soon as one fielded model carries its source, while a loss counts only if the
 * carriers add up to the whole unit. Without a datasheet there are no changes.
 */
export function carriedKeywordChanges(
  datasheet: Datasheet | undefined,
  comp: UnitComp | undefined,
  tierIndex: number,
  wargear?: readonly WargearPick[],
): KeywordChanges {
  if (!datasheet) return NO_KEYWORD_CHANGES
  const abilities = abilitiesByItem(datasheet)
  const gains = new KeywordSet()
  const losers = new Map<string, { keyword: string; models: number }>()
  const read = (name: string, text: string | undefined, models: number) => {
    // A combined item such as "sword and shield" is looked up as a whole and by its parts. The set
    // keeps an ability from being read twice when two names give the same key.
    const keys = new Set([name, ...name.split(/&|,|\band\b/)].map(itemKey))
    const told = [...keys].flatMap((key) => abilities.get(key) ?? []).map(({ description }) => description)
    const changes = [text, ...told].map((each = '') => keywordChangesIn(each))
    for (const keyword of changes.flatMap((change) => change.gains)) gains.add(keyword)
    // An option's text and the ability of the same name may both tell of one loss. Keying by
    // keyword makes it count once per call, or the models would be added twice.
    const lost = new Map(
      changes.flatMap((change) => change.losses).map((keyword) => [lowerKey(keyword), keyword]),
    )
    for (const [key, keyword] of lost) {
      const known = losers.get(key)
      losers.set(key, { keyword: known?.keyword ?? keyword, models: (known?.models ?? 0) + models })
    }
  }
  const { composition } = rosterShape(datasheet, tierIndex)
  let fielded = 0
  if (composition?.models.length) {
    const loadout = unitLoadout(composition, unitSizeAtTier(datasheet, tierIndex), comp)
    for (const model of composition.models) {
      const count = loadout.counts[model.name] ?? 0
      if (count <= 0) continue
      fielded += count
      const picks = modelAlloc(model, loadout)
      for (const option of model.weaponGroups.flatMap((group) => group.options)) {
        const picked = picks[optKey(option)] ?? 0
        if (picked <= 0) continue
        read(option.name, option.text, picked)
        if (option.addKeyword) gains.add(option.addKeyword)
        if (option.confersKeyword) gains.add(option.confersKeyword)
      }
      // Each model of the kind has its fixed abilities, so the full count is passed on, not a
      // number of picks.
      for (const ability of model.fixedAbilities ?? []) read(ability.name, ability.text, count)
    }
  } else {
    // Without a composition the unit is treated as one model, so a single item that takes a
    // keyword is enough to lose it.
    fielded = 1
    for (const item of wargear ?? []) read(item.name, undefined, 1)
  }
  return {
    gains: gains.list,
    losses: [...losers.values()].filter(({ models }) => models >= fielded).map(({ keyword }) => keyword),
  }
}

function changedKeywords(printed: readonly string[], { gains, losses }: KeywordChanges): string[] {
  const lost = new Set(losses.map(lowerKey))
  // Losses go first, so a keyword that is both lost and gained stays and moves to the end. The
  // filter also makes a new array, which keeps the pushes below off the datasheet.
  const kept = printed.filter((keyword) => !lost.has(lowerKey(keyword)))
  const held = new Set(kept.map(lowerKey))
  for (const keyword of gains) {
    const key = lowerKey(keyword)
    if (held.has(key)) continue
    held.add(key)
    kept.push(keyword)
  }
  return kept
}

/** Applies the changes; returns the same record if the keywords stay the same. */
export function withKeywordChanges(datasheet: Datasheet, changes: KeywordChanges): Datasheet {
  if (!changes.gains.length && !changes.losses.length) return datasheet
  const keywords = changedKeywords(datasheet.keywords, changes)
  // Changes may have no effect, as when a gained keyword is already printed. Order and spelling
  // count in this comparison.
  const same =
    keywords.length === datasheet.keywords.length &&
    keywords.every((keyword, at) => keyword === datasheet.keywords[at])
  return same ? datasheet : { ...datasheet, keywords }
}

/**
 * No wargear list is passed, so a datasheet without a composition comes back as it is.
 */
export const unitAsCarried = (
  datasheet: Datasheet,
  comp: UnitComp | undefined,
  tierIndex: number,
): Datasheet => withKeywordChanges(datasheet, carriedKeywordChanges(datasheet, comp, tierIndex))

/** The keyword from the picked option; if none is picked, from the first option that confers one. */
export function equippedKeyword(
  datasheet: Datasheet | undefined,
  comp: UnitComp | undefined,
): string | undefined {
  let first: string | undefined
  for (const model of datasheet?.composition?.models ?? []) {
    for (const option of model.weaponGroups.flatMap((group) => group.options)) {
      if (!option.confersKeyword) continue
      // This reads the stored picks, not the resolved loadout: a unit without stored picks falls
      // through to the first option.
      if ((comp?.weapons[model.name]?.[optKey(option)] ?? 0) > 0) return option.confersKeyword
      first ??= option.confersKeyword
    }
  }
  return first
}

/** Keywords of single models, if the unit fields those models. */
export function fieldedModelKeywords(
  datasheet: Datasheet | undefined,
  comp: UnitComp | undefined,
  tierIndex: number,
): string[] {
  if (!datasheet?.modelKeywords?.length) return []
  const { composition } = rosterShape(datasheet, tierIndex)
  const counts = composition?.models.length
    ? unitLoadout(composition, unitSizeAtTier(datasheet, tierIndex), comp).counts
    : undefined
  // The unit's own name always counts as present, so a keyword listed under that name is kept
  // whatever the models.
  const standing = new Set([lowerKey(datasheet.name)])
  for (const [model, count] of Object.entries(counts ?? {})) if (count > 0) standing.add(lowerKey(model))
  const found = new KeywordSet()
  for (const { keyword, models } of datasheet.modelKeywords) {
    // Without counts nothing can be ruled out, and a keyword that lists at least one model is
    // kept.
    if (!counts ? models.length : models.some((model) => standing.has(lowerKey(model)))) found.add(keyword)
  }
  return found.list
}

/** The datasheet without the keywords of models that the unit doesn't field, such as the BEASTS of Headtakers. */
export function withoutUnfieldedKeywords(
  datasheet: Datasheet,
  comp: UnitComp | undefined,
  tierIndex: number,
) {
  const fielded = fieldedModelKeywords(datasheet, comp, tierIndex)
  const modelKeywords = datasheet.modelKeywords?.filter(({ keyword }) => fielded.includes(keyword))
  // Filtering can only remove rows, so equal lengths mean that nothing changed. Two missing lists
  // also compare equal.
  return modelKeywords?.length === datasheet.modelKeywords?.length
    ? datasheet
    : { ...datasheet, modelKeywords }
}

/**
 * Keywords of single models. A model named like its unit counts only if the unit has other models too, as with Fabius
 * Bile.
 */
export function modelKeywordRows(datasheet: Datasheet | undefined): ModelKeyword[] {
  const unit = lowerKey(datasheet?.name ?? '')
  const kinds = datasheet?.composition?.models ?? []
  const isModel = (name: string) =>
    lowerKey(name) !== unit || (kinds.length > 1 && kinds.some((kind) => lowerKey(kind.name) === unit))
  return (datasheet?.modelKeywords ?? [])
    .map(({ keyword, models }) => ({ keyword, models: models.filter(isModel) }))
    .filter((row) => row.models.length > 0)
}
