import { norm } from '@/basics/names'
import type { Datasheet, Detachment, EditionId } from '@/w40k/data/records'
import { getFactionData } from '@/w40k/data/registry'
import { memoByRecord } from '../memo'
import { editionRules } from '../play'
import type { Roster, RosterUnit } from '../records'
import { unitData } from '../unitData'
import { bearerKeywords, cardKeywords } from './cardKeywords'

type Named = Pick<Datasheet, 'name' | 'keywords' | 'cardFactionKeywords' | 'modelKeywords'>

// ---- Words ----

export function normPhrase(text: string): string {
  return text
    .toLowerCase()
    .replace(/[^a-z0-9 /]/g, ' ')
    .replace(/ +/g, ' ')
    .trim()
}

export const depluralize = (word: string): string =>
  word.length > 3 && word.endsWith('s') ? word.slice(0, -1) : word

export const foldWords = (text: string): string[] =>
  normPhrase(text).split(' ').filter(Boolean).map(depluralize)

export const wordSet = (...texts: string[]): Set<string> => new Set(foldWords(texts.join(' ')))

export function phraseInWords(phrase: string, words: ReadonlySet<string>): boolean {
  const wanted = foldWords(phrase)
  return wanted.length > 0 && wanted.every((word) => words.has(word))
}

export const SENTENCES = (text: string): string[] => text.replace(/\.\s+/g, '.\n').split('\n')

/** The folded words of the unit's name, of each keyword and of each further phrase that it carries. */
export function subjectTokens(datasheet: Named, extraPhrases: readonly string[] = []): string[][] {
  return [datasheet.name, ...cardKeywords(datasheet), ...extraPhrases]
    .map(foldWords)
    .filter((words) => words.length > 0)
}

/** True when `words` is a chain of whole sequences, each usable any number of times. */
export function spelledBy(words: readonly string[], sequences: readonly (readonly string[])[]): boolean {
  const reached = new Set([0])
  for (let at = 0; at < words.length; at++) {
    if (!reached.has(at)) continue
    for (const sequence of sequences) {
      if (sequence.every((word, i) => words[at + i] === word)) reached.add(at + sequence.length)
    }
  }
  return words.length > 0 && reached.has(words.length)
}

export const subjectNamesUnit = (phrase: string, sequences: readonly (readonly string[])[]): boolean =>
  spelledBy(foldWords(phrase), sequences)

// ---- What detachments and factions change ----

interface CharacterGrant {
  require: readonly string[]
  exclude: readonly string[]
  /** How many units of a list may use the grant. */
  cap: number
}

/** Detachments under which units of a kind may become Characters. */
export const CHARACTER_GRANT_DETACHMENTS: ReadonlyMap<string, CharacterGrant> = new Map([
  [
    'Headhunter Task Force',
    { require: ['Vehicle'], exclude: ['Fortification', 'Drop Pod', 'Walker', 'Fly'], cap: 3 },
  ],
  ['Houndpack Lance', { require: ['War Dog'], exclude: [], cap: 3 }],
  ['Subterranean Assault', { require: ['Trygon'], exclude: [], cap: 2 }],
  ['Solar Spearhead', { require: ['Walker'], exclude: [], cap: 2 }],
  ['Steel Hammer', { require: ['Titanic'], exclude: [], cap: Number.POSITIVE_INFINITY }],
])

/** Detachment → datasheets that may be the Warlord although their card forbids it. */
export const WARLORD_LIFT_DETACHMENTS: ReadonlyMap<string, readonly string[]> = new Map([
  ['Vanguard Onslaught', ['Deathleaper']],
  ['Null Maiden Vigil', ['Knight-Centura']],
])

const THREE_TROUPE_LEADERS = new Map([
  ['death jester', 3],
  ['shadowseer', 3],
  ['troupe master', 3],
])

/** Faction → detachment → datasheet in lower case → raised copy limit. */
export const DETACHMENT_CAP_LIFTS: ReadonlyMap<
  string,
  ReadonlyMap<string, ReadonlyMap<string, number>>
> = new Map([
  [
    'aeldari',
    new Map([
      ['Ghosts of the Webway', THREE_TROUPE_LEADERS],
      ["Serpent's Brood", THREE_TROUPE_LEADERS],
    ]),
  ],
])

const ASTARTES = [
  'space-marines',
  'black-templars',
  'blood-angels',
  'dark-angels',
  'deathwatch',
  'space-wolves',
  'grey-knights',
]
const HERETICS = ['chaos-space-marines', 'death-guard', 'thousand-sons', 'world-eaters', 'emperors-children']

/** Faction → phrases that all its units carry beside their printed keywords. */
export const ARMY_KEYWORD_PHRASES: ReadonlyMap<string, readonly string[]> = new Map([
  ['chaos-daemons', ['Legiones Daemonica']],
  ...ASTARTES.map((id): [string, string[]] => [id, ['Adeptus Astartes']]),
  ...HERETICS.map((id): [string, string[]] => [id, ['Heretic Astartes']]),
])

export const armyKeywordPhrases = (factionId: string, factionName: string | undefined): string[] => [
  ...(factionName ? [factionName] : []),
  ...(ARMY_KEYWORD_PHRASES.get(factionId) ?? []),
]

export const phrasesOfFaction = (edition: EditionId, factionId: string): string[] =>
  armyKeywordPhrases(factionId, getFactionData(edition, factionId)?.name)

// ---- Characters ----

const isCharacter = (datasheet: Named) => datasheet.keywords.includes('Character')

const ownWords = memoByRecord((datasheet: Named) => wordSet(datasheet.name, ...(datasheet.keywords ?? [])))

export function grantsCharacterKeyword(
  detachmentNames: readonly string[],
  datasheet: Named | undefined,
  edition: EditionId,
): boolean {
  if (!datasheet) return false
  const { withoutCharacterGrant } = editionRules(edition)
  return detachmentNames.some((name) => {
    const grant = CHARACTER_GRANT_DETACHMENTS.get(name)
    if (!grant || withoutCharacterGrant.has(name)) return false
    const words = ownWords(datasheet)
    return (
      grant.require.every((phrase) => phraseInWords(phrase, words)) &&
      !grant.exclude.some((phrase) => phraseInWords(phrase, words))
    )
  })
}

/** A unit that a detachment makes a Character, and that makes use of it. */
export function isCharacterUpgraded(
  detachmentNames: readonly string[],
  datasheet: Named | undefined,
  unit: RosterUnit,
  edition: EditionId,
): boolean {
  if (!datasheet || unit.alliedFactionId || isCharacter(datasheet)) return false
  const used = unit.characterUpgrade || unit.enhancementName || unit.warlord
  return Boolean(used) && grantsCharacterKeyword(detachmentNames, datasheet, edition)
}

/** The possible bearers of Enhancements: printed Characters, then those that a detachment grants. */
export function restrictionResolvers(
  datasheets: readonly Datasheet[],
  detachmentNames: readonly string[],
  edition: EditionId,
): Named[] {
  return [
    ...datasheets.filter((datasheet) => isCharacter(datasheet) && !datasheet.keywords.includes('Epic Hero')),
    ...datasheets
      .filter(
        (datasheet) => !isCharacter(datasheet) && grantsCharacterKeyword(detachmentNames, datasheet, edition),
      )
      .map((datasheet) => ({ name: datasheet.name, keywords: [...cardKeywords(datasheet), 'Character'] })),
  ]
}

// ---- What a card says about Warlords, Enhancements and the army ----

export interface DatasheetBans {
  warlord: boolean
  enhancements: boolean
  /** The ability that forbids the Warlord. */
  reason?: string
}

const NO_WARLORD =
  /\b(?:cannot|can not|can never|can neither|may not|may never|must not|is never|are never)\b[^.]{0,40}\bbe (?:selected as )?your warlord\b/i
const NO_ENHANCEMENTS =
  /\b(?:cannot|can not|can never|can neither|may not|may never|must not|nor)\b[^.]{0,40}\bbe given enhancements?\b/i

const printedBans = memoByRecord((datasheet: Datasheet): DatasheetBans => {
  const abilities = datasheet.abilities ?? []
  const forbidding = abilities.find((ability) => NO_WARLORD.test(ability.description ?? ''))
  return {
    warlord: forbidding !== undefined,
    enhancements: abilities.some((ability) => NO_ENHANCEMENTS.test(ability.description ?? '')),
    ...(forbidding && { reason: forbidding.name }),
  }
})

export function datasheetBans(
  detachmentNames: readonly string[],
  datasheet: Datasheet | undefined,
  edition: EditionId,
): DatasheetBans {
  if (!datasheet) return { warlord: false, enhancements: false }
  const bans = printedBans(datasheet)
  if (!bans.warlord) return bans
  const name = normPhrase(datasheet.name)
  const { withoutWarlordLift } = editionRules(edition)
  const lifted = detachmentNames.some(
    (detachment) =>
      !withoutWarlordLift.has(detachment) &&
      WARLORD_LIFT_DETACHMENTS.get(detachment)?.some((lift) => normPhrase(lift) === name),
  )
  return lifted ? { warlord: false, enhancements: bans.enhancements } : bans
}

export interface WarlordRequirement {
  required: boolean
  /** The ability that demands it. */
  reason?: string
}

const MUST_BE_WARLORD = /\bmust be your warlord\b/i
const NEGATED = /\b(?:cannot|never|neither|nor|not)\b/i

const printedRequirement = memoByRecord((datasheet: Datasheet): WarlordRequirement => {
  const demanding = datasheet.abilities?.find((ability) =>
    SENTENCES(ability.description ?? '').some(
      (sentence) => MUST_BE_WARLORD.test(sentence) && !NEGATED.test(sentence),
    ),
  )
  return demanding ? { required: true, reason: demanding.name } : { required: false }
})

export const requiresWarlord = (datasheet: Datasheet | undefined): WarlordRequirement =>
  datasheet ? printedRequirement(datasheet) : { required: false }

export interface ExcludedKind {
  phrase: string
  /** Units that are also of this kind may stay. */
  except?: string
}

export interface ArmyExclusions {
  maxCopies?: 1
  notWith: string[]
  notWithKinds: ExcludedKind[]
  /** The first ability that set a limit or an exclusion. */
  reason?: string
}

const KIND = "([A-Za-z][A-Za-z'’ \\-]*?)"
const sentenceForm = (source: string) => new RegExp(`\\b${source}`, 'i')

const ONE_COPY = /\bcannot include more than one\b/i
const NAMED_PAIR = /\bcannot include both ([^,.]+?) and ([^,.]+?)(?=[,.]|$)/i
const KIND_EXCEPT = sentenceForm(
  `cannot include both [^,.]+? and any ${KIND} units? that (?:is|are) not (?:an? )?${KIND} units?\\b`,
)
const KIND_FORMS = [
  sentenceForm(
    `(?:an|any) army with any other ${KIND} (?:model|unit)s? cannot include (?:it|this model|this unit)\\b`,
  ),
  sentenceForm(`and ${KIND} units cannot be in the same army\\b`),
]
const ANY_OF_KIND = sentenceForm(`cannot include any ${KIND} (?:unit|model)s?\\b`)

function readExclusions(datasheet: Datasheet): ArmyExclusions {
  const found: ArmyExclusions = { notWith: [], notWithKinds: [] }
  const ownName = normPhrase(datasheet.name)
  for (const ability of datasheet.abilities ?? []) {
    const note = () => {
      found.reason ??= ability.name
    }
    for (const sentence of SENTENCES(ability.description ?? '')) {
      if (ONE_COPY.test(sentence)) {
        found.maxCopies = 1
        note()
      }
      const pair = NAMED_PAIR.exec(sentence)
      if (pair) {
        const names = [pair[1], pair[2]].map((name) => (name ?? '').trim())
        found.notWith.push(...names.filter((name) => !/^any\b/i.test(name) && normPhrase(name) !== ownName))
        note()
      }
      const except = KIND_EXCEPT.exec(sentence)
      if (except?.[1] && except[2]) {
        found.notWithKinds.push({ phrase: except[1].trim(), except: except[2].trim() })
        note()
      }
      for (const pattern of except ? KIND_FORMS : [...KIND_FORMS, ANY_OF_KIND]) {
        const phrase = pattern.exec(sentence)?.[1]
        if (!phrase) continue
        found.notWithKinds.push({ phrase: phrase.trim() })
        note()
      }
    }
  }
  return found
}

const printedExclusions = memoByRecord(readExclusions)

/** How many copies an army may hold, and what may not stand beside it. The record is shared: read only. */
export const armyExclusions = (datasheet: Datasheet | undefined): Readonly<ArmyExclusions> =>
  datasheet ? printedExclusions(datasheet) : { notWith: [], notWithKinds: [] }

/** The copy limit that the datasheet prints, as the chosen detachments raise it. */
export function liftedMaxCopies(
  { factionId, detachmentNames }: Pick<Roster, 'factionId' | 'detachmentNames'>,
  datasheet: Datasheet,
): number | undefined {
  const { maxCopies } = armyExclusions(datasheet)
  const lifts = DETACHMENT_CAP_LIFTS.get(factionId)
  if (maxCopies === undefined || !lifts) return maxCopies
  const name = norm(datasheet.name)
  return Math.max(maxCopies, ...detachmentNames.map((detachment) => lifts.get(detachment)?.get(name) ?? 0))
}

/** The keywords that the rules of these detachments give to the unit. */
export function conferredKeywords(
  detachments: readonly Detachment[],
  datasheet: Named | undefined,
  armyPhrases: readonly string[] = [],
  warlord?: Named | null,
): string[] {
  const grants = detachments.flatMap((detachment) =>
    (detachment.rules ?? []).flatMap((rule) => rule.keywordGrants ?? []),
  )
  if (!datasheet || !grants.length) return []
  const own = subjectTokens(datasheet, armyPhrases)
  const lord = warlord ? subjectTokens(warlord, [...bearerKeywords(warlord), ...armyPhrases]) : []
  const printed = new Set(cardKeywords(datasheet).map((keyword) => keyword.toLowerCase()))
  const conferred = grants.filter(
    (grant) =>
      !printed.has(grant.keyword.toLowerCase()) &&
      grant.subjects.some((phrase) => subjectNamesUnit(phrase, own)) &&
      !grant.excludes?.some((phrase) => subjectNamesUnit(phrase, own)) &&
      (grant.ifWarlord ?? []).every((phrase) => subjectNamesUnit(phrase, lord)),
  )
  return [...new Set(conferred.map((grant) => grant.keyword))]
}

/** The datasheet of the list's Warlord. */
export function rosterWarlord(roster: Roster): Datasheet | null {
  const unit = roster.units.find((entry) => entry.warlord)
  return (unit && unitData(roster, unit)) ?? null
}
