import { norm } from '@/basics/names'
import type { StatKey, WeaponKind, WeaponScope, WeaponStatKey } from '@/w40k/data/records'

/**
 * What the texts of a character's abilities give the unit it is part of. Two families of rules are read: those that
 * begin "While this model leads a unit, …", and those about "this unit" on a datasheet that can lead. This file brings
 * the texts into one shape; grantPhrases.ts and statPhrases.ts hold the forms that are looked for in them.
 */

interface Grant {
  /** The ability that gives it. */
  source: string
  /** The datasheet that carries the ability. */
  from: string
  /** The only unit, by name or keyword, for which the rule holds. */
  leads?: string
  /** Read from a rule about "this unit": it holds also when the character stands alone. */
  unitScoped?: true
}

export interface LeaderWeaponGrant extends Grant {
  keyword: string
  kind?: WeaponKind
}

export interface LeaderAbilityGrant extends Grant {
  ability: string
}

export interface LeaderStatGrant extends Grant {
  statDelta?: Partial<Record<StatKey, number>>
  statSet?: Partial<Record<StatKey, number>>
  weaponDelta?: Partial<Record<WeaponStatKey, number>>
  weaponScope?: WeaponScope
  /** The unit keeps it after the character's death. */
  wholeBattle?: true
  /** Not for the characters themselves. */
  bodyguardOnly?: true
}

export interface LeaderSaveGrant extends Grant {
  save: 'invuln' | 'fnp'
  value: number
  scope?: WeaponKind
  /** Holds only against some attacks or in some cases; `text` tells which. */
  qualified?: true
  against?: ('psychic' | 'mortal')[]
  text: string
}

export interface LeaderKeywordGrant extends Grant {
  keyword: string
}

export type LeaderGrant =
  LeaderWeaponGrant | LeaderAbilityGrant | LeaderStatGrant | LeaderSaveGrant | LeaderKeywordGrant

export interface DonorAbility {
  name: string
  description?: string
  wargearConditional?: boolean
  /** Set on the ability that stands for the character's Enhancement. */
  fromEnhancement?: true
  grantsKeywords?: string[]
}

/** The datasheet of a character with what it carries in a list. */
export interface Donor {
  name?: string
  keywords?: readonly string[]
  attachTo?: readonly string[]
  abilities?: DonorAbility[]
}

// ---- Phrase forms ----

const INCH = '["″”]?'
const LED = '(?:that unit|it)'
const MODELS = `(?:(?:every|each) model in ${LED}|models in ${LED}|its models|(?:that|the) unit['’]s models)`

/** Pieces of a form. Those with a group of their own are captured under their name. */
const PIECES: Readonly<Record<string, string>> = {
  opener: String.raw`while this (?:model|unit) (?:is leading|leads) a unit,\s*`,
  bullet: String.raw`(?:•\s*)?`,
  n: String.raw`(\d+)`,
  d: String.raw`(\d)`,
  inch: INCH,
  kind: '(?:(ranged|melee) )?',
  kind2: '(?:(ranged|melee) )?',
  models: MODELS,
  modelsOrUnit: `(?:${MODELS}|${LED})`,
  led: LED,
  get: '(?:gains?|has|have)',
}

export type Captures = Readonly<Record<string, string | undefined>>

/**
 * A phrase form over a whole clause, whatever its letter case: `<name>` stands for a piece, the rest is a pattern.
 * Captured pieces are given by name.
 */
export function form(
  pattern: string,
  more: Readonly<Record<string, string>> = {},
): (clause: string) => Captures | undefined {
  const names: string[] = []
  const source = pattern.replace(/<(\w+)>/g, (_, name: string) => {
    const piece = more[name] ?? PIECES[name]
    if (piece === undefined) throw new Error(`no piece ${name}`)
    if (/\((?!\?)/.test(piece)) names.push(name)
    return piece
  })
  const whole = new RegExp(`^${source}$`, 'i')
  return (clause) => {
    const found = whole.exec(clause)
    return found ? Object.fromEntries(names.map((name, at) => [name, found[at + 1]])) : undefined
  }
}

export const kindOf = (found: string | undefined): WeaponKind | undefined =>
  found?.toLowerCase() as WeaponKind | undefined

/** "LETHAL HITS" as "Lethal Hits". */
export const titleCase = (text: string): string =>
  text
    .trim()
    .toLowerCase()
    .split(/\s+/)
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ')

// ---- The lead opener ----

const OPENER = new RegExp(`^${PIECES.opener}`, 'i')
const LEADS_A_UNIT = 'While this model leads a unit, '

export interface FoldedSentence {
  text: string
  leads?: string
  wholeBattle?: true
}

const FOR_THE_BATTLE =
  /^(?:if|while) this (?:model|unit) (?:is|was) attached to a unit at the start of the battle,\s*(?:until the end of the battle|for the rest of the battle),?\s*/i

const HOUSE_FORMS: readonly [RegExp, (found: readonly string[]) => string][] = [
  [
    /^models in the unit this (?:model|unit) leads (have|has) (?!\d+["″”]? more\b)(.*)$/i,
    ([, verb, rest]) => `models in that unit ${verb} ${rest}`,
  ],
  [
    /^(?:a|the) unit this (?:model|unit) leads has (\d+)["″”]? added to the ([\w ]+?) characteristic of its models\.$/i,
    ([, n, name]) => `add ${n} to the ${name} characteristic of models in that unit.`,
  ],
  [
    /^the (.+?) ability(?:,? (against .+?))?,? belongs to every model in (?:a|the) unit this (?:model|unit) leads\.$/i,
    ([, name, against]) =>
      `every model in that unit has the ${name} ability${against ? ` ${against.replace(/,\s+and\s+/g, ' and ')}` : ''}.`,
  ],
  [/^while (?:the equipped model|the bearer) (?:is leading|leads) a unit,\s*(.*)$/i, ([, rest]) => `${rest}`],
]

/** Says in the words of the lead opener what other wordings say. */
function houseLead(sentence: string): string {
  for (const [pattern, rewrite] of HOUSE_FORMS) {
    const found = pattern.exec(sentence)
    if (found) return LEADS_A_UNIT + rewrite(found)
  }
  return sentence
}

const UNIT_WORD = "[A-Z][A-Za-zÀ-ɏ'’-]*"
const NAMED_UNIT = new RegExp(
  `^([Ww]hile this (?:model|unit) (?:is leading|leads)) an? (${UNIT_WORD}(?: ${UNIT_WORD})*) unit,`,
)

/** Brings the opener of a lead sentence to one form and takes out the unit that it names. */
export function foldLead(sentence: string): FoldedSentence {
  const lasting = FOR_THE_BATTLE.test(sentence)
  const text = houseLead(sentence.replace(FOR_THE_BATTLE, LEADS_A_UNIT))
  const named = NAMED_UNIT.exec(text)
  return {
    text: named ? `${named[1]} a unit,${text.slice(named[0].length)}` : text,
    ...(named ? { leads: named[2]?.replace(/’/g, "'") } : {}),
    ...(lasting ? { wholeBattle: true } : {}),
  }
}

// ---- One effect a clause ----

const KIND_WORD = '(?:ranged |melee )?'
const SUBJECT = `(?:(?:every |each )?models? in ${LED}|${KIND_WORD}weapons equipped by (?:them|models in ${LED})|(?:that unit's|their) ${KIND_WORD}weapons)\\b`
const CHANGE = `(?:add \\d+${INCH} to|improve(?: by \\d+)?) the [\\w ]+? characteristics? of\\s+(?:${KIND_WORD}weapons equipped by (?:bodyguard )?models in ${LED}|(?:those |the )?bodyguard models|models in ${LED}|that unit['’]s models)`
const JOINT = String.raw`,?\s+and\s+`
const NEXT_CLAUSE = new RegExp(`${JOINT}(?=${SUBJECT}|${CHANGE})`, 'i')
const NEXT_VERB = new RegExp(`${JOINT}(?=(?:have|has|gains?|gets?|adds?)\\b)`, 'i')
const OWN_SUBJECT = new RegExp(`^${SUBJECT}`, 'i')

/** Cuts a lead sentence into clauses of one effect, each with the opener in front. */
export function effectClauses(text: string): string[] {
  const opener = OPENER.exec(text)?.[0]
  if (opener === undefined) return [text]
  const clauses = text.slice(opener.length).split(NEXT_CLAUSE)
  const last = clauses.at(-1) ?? ''
  const subject = OWN_SUBJECT.exec(last)?.[0]
  const verb = NEXT_VERB.exec(last)
  if (subject && verb?.index) {
    clauses.splice(-1, 1, last.slice(0, verb.index), `${subject} ${last.slice(verb.index + verb[0].length)}`)
  }
  return clauses.map((clause) => {
    const plain = clause.trim().replace(/[,;]$/, '')
    return opener + (plain.endsWith('.') ? plain : `${plain}.`)
  })
}

// ---- When a rule about "this unit" is read ----

/** Whether the datasheet can lead a unit. */
function confersAsUnit(datasheet: Donor | null | undefined): boolean {
  if (!datasheet?.keywords?.some((keyword) => norm(keyword) === 'character')) return false
  return (
    Boolean(datasheet.attachTo?.length) ||
    Boolean(datasheet.abilities?.some(({ name }) => ['leader', 'support'].includes(norm(name))))
  )
}

const PREAMBLE =
  /\b(?:until the end of|until the start of|each time|at the start of|at the end of|whenever|if(?=\s)|provided|once per|roll (?:one|a) d6|psychic roll)\b/i

function textBefore(description: string, sentence: string): string {
  const at = description.indexOf(sentence)
  return at > 0 ? description.slice(0, at) : ''
}

/** Whether what the ability says before the sentence may put a condition on it. */
const conditionalPreamble = (description: string, sentence: string): boolean =>
  PREAMBLE.test(textBefore(description, sentence))

const codexConditional = (description: string, sentence: string): boolean =>
  conditionalPreamble(description, sentence) || /\bwhile\b/i.test(textBefore(description, sentence))

// ---- Reading a datasheet ----

export interface Clause extends FoldedSentence {
  /** The tests of the text before its sentence. */
  preamble: boolean
  conditional: boolean
  description: string
}

const collapse = (text: string) => text.replace(/\s+/g, ' ').trim()

function clausesOf(description: string): Clause[] {
  const sentences = description.replace(/\.\s+/g, '.\u0001').split('\u0001')
  return sentences
    .map((sentence) => sentence.trim())
    .flatMap((sentence) => {
      const folded = foldLead(collapse(sentence))
      const gates = {
        preamble: conditionalPreamble(description, sentence),
        conditional: codexConditional(description, sentence),
        description,
      }
      return effectClauses(folded.text).map((text) => ({ ...folded, ...gates, text: collapse(text) }))
    })
}

/** What a reader finds in a clause; where it comes from is added later. */
export type Found<G extends Grant> = Omit<G, 'source' | 'from'>

export interface Reader<G extends Grant> {
  /** `unitRules` tells whether rules about "this unit" are read. */
  read: (clause: Clause, unitRules: boolean, ability: DonorAbility) => Found<G>[]
  skipsEnhancements?: boolean
  /** Abilities whose rules about "this unit" are left to others. */
  leavesUnitRules?: RegExp
  /** Grants with the same key are one. */
  key?: (grant: G) => unknown[]
}

/**
 * Reads the grants of one kind off a datasheet. Many datasheets print the same ability, and every derivation of a unit
 * asks again, so what a text gives is remembered.
 */
export function grantReader<G extends Grant>({ read, skipsEnhancements, leavesUnitRules, key }: Reader<G>) {
  const known = new Map<string, Found<G>[]>()
  const readText = (ability: DonorAbility, unitRules: boolean): Found<G>[] => {
    const { description = '', fromEnhancement, grantsKeywords = [] } = ability
    const card = fromEnhancement ? `card ${grantsKeywords.join('|')}` : ''
    const textKey = [unitRules, card, description].join('\n')
    let found = known.get(textKey)
    if (!found) {
      found = clausesOf(description).flatMap((clause) => read(clause, unitRules, ability))
      known.set(textKey, found)
    }
    return found
  }
  return (datasheet: Donor | null | undefined): G[] => {
    const from = datasheet?.name ?? ''
    const canLead = confersAsUnit(datasheet)
    const seen = new Set<string>()
    return (datasheet?.abilities ?? []).flatMap((ability) => {
      if (!ability.description || (skipsEnhancements && ability.fromEnhancement)) return []
      const grants = readText(ability, canLead && !leavesUnitRules?.test(ability.name)).map(
        (found) => ({ ...found, source: ability.name, from }) as unknown as G,
      )
      if (!key) return grants
      return grants.filter((grant) => {
        const id = JSON.stringify(key(grant))
        return !seen.has(id) && seen.add(id)
      })
    })
  }
}
