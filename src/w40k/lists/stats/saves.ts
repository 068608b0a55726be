import { norm } from '@/basics/names'
import type { Datasheet } from '@/w40k/data/records'
import { sentencesIn } from '@/w40k/lists/rules/phrases'

// Invulnerable saves and Feel No Pain as a sheet shows them: a digit and "+", followed by "*" if the value applies only
// in some cases.

export interface AbilityText {
  name: string
  description: string
  /** The kind or section of the row; the datasheet's own abilities have none. */
  tag?: string
}

export interface WargearSaveRow {
  name: 'Invulnerable Save'
  description: string
  kind: 'Wargear'
}

/** A save that a unit gets from units attached to it, or from a choice made during the battle. */
export interface GivenSave {
  save: 'invuln' | 'fnp'
  value: number
  qualified?: boolean
  text: string
}

export const INVULN_ROW_NAME = /^\s*invulnerable save\s*$/i
export const INVULN_NAME = /^\s*invulnerable save\b/i
export const FNP_NAME = /^\s*feel no pain\b/i

export const BEARER_SAVE =
  /^(?:the bearer|the equipped model) has an? (\d)\+ invulnerable save( against (?:ranged|melee) attacks)?\.?$/i

export const SAVE_QUALIFIER = /\b(?:against|only|other than|improved to|model in this unit)\b/i
const CONDITION =
  /\b(?:while|whilst|if|each time|until|whenever|once per|at the start|at the end|roll|in your|select|choose|when|after|lead|leads|leading|bearer|equipped|within)\b/i

const SUBJECT = '(?:(?:the )?models in this unit|every model in this unit|this unit|this model)'
const NO_PAIN = String.raw`(?:the )?feel no pain (\d)\+(?: ability)?`

/** Wordings of saves. The first capture group is the digit, the second whatever limits the save. */
const INVULN_FORMS = [
  new RegExp(
    `^${SUBJECT} (?:has|have) an? (\\d)\\+ invulnerable save( against (?:ranged|melee) attacks)?\\.$`,
    'i',
  ),
  /^an? (\d)\+ invulnerable save protects this (?:unit|model)\.$/i,
]
const FNP_FORMS = [
  new RegExp(`^${SUBJECT} (?:has|have|gains?) ${NO_PAIN}( against [^.]+)?\\.$`, 'i'),
  new RegExp(`^against [^,]+, ${SUBJECT} (?:has|have) ${NO_PAIN}()\\.$`, 'i'),
]

export const firstDigitOf = (value: string | undefined): number | undefined => {
  const digit = /\d/.exec(value ?? '')?.[0]
  return digit === undefined ? undefined : Number(digit)
}
export const saveRollText = (digit: string | number, qualified: boolean) => `${digit}+${qualified ? '*' : ''}`

interface FoundSave {
  digit: string
  qualified: boolean
}

const namedSaves = (rows: readonly AbilityText[], named: RegExp): FoundSave[] =>
  rows.flatMap(({ name, description }) => {
    const digit = named.test(name) && /(\d)\+/.exec(`${name} ${description}`)?.[1]
    return digit ? [{ digit, qualified: SAVE_QUALIFIER.test(description) }] : []
  })

const shownSave = (save: FoundSave | undefined) => save && saveRollText(save.digit, save.qualified)

const bestSave = (saves: readonly FoundSave[]): string | undefined =>
  shownSave(
    [...saves].sort(
      (a, b) => Number(a.digit) - Number(b.digit) || Number(a.qualified) - Number(b.qualified),
    )[0],
  )

/**
 * The save given by the abilities whose name matches. If there are several, one that always applies is preferred, even
 * if another is better but applies only in some cases.
 */
function namedRow(rows: readonly AbilityText[], named: RegExp): string | undefined {
  const saves = namedSaves(rows, named)
  return shownSave(saves.find(({ qualified }) => !qualified) ?? saves[0])
}

function statedSave(rows: readonly AbilityText[], forms: readonly RegExp[]): string | undefined {
  const found: FoundSave[] = []
  for (const { name, description, tag } of rows) {
    if (tag || INVULN_NAME.test(name) || FNP_NAME.test(name) || !/\d\+/.test(description)) continue
    let conditional = false
    for (const raw of sentencesIn(description)) {
      if (conditional) break
      const sentence = raw.trim().replace(/^•\s*/, '').replace(/\s+/g, ' ')
      const match = forms.map((form) => form.exec(sentence)).find(Boolean)
      if (match?.[1] && !CONDITION.test(sentence.replace(/\bagainst\b[^,.]*/gi, ''))) {
        found.push({ digit: match[1], qualified: match[2] !== undefined })
      }
      conditional = CONDITION.test(sentence)
    }
  }
  return bestSave(found)
}

export const invulnFromRows = (rows: readonly AbilityText[]): string | undefined =>
  bestSave(namedSaves(rows, INVULN_NAME)) ?? statedSave(rows, INVULN_FORMS)

export const fnpFromRows = (rows: readonly AbilityText[]): string | undefined =>
  namedRow(rows, FNP_NAME) ?? statedSave(rows, FNP_FORMS)

/** The save that the datasheet prints as an ability whose name matches `named`, such as "Feel No Pain 5+". */
export const defensiveSave = (
  { abilities }: Pick<Datasheet, 'abilities'>,
  named: RegExp,
): string | undefined =>
  namedRow(
    abilities.filter((ability) => !ability.wargearConditional),
    named,
  )

const INVULN_ONLY =
  /^(?:(\d\+)|this model has an? (\d\+) invulnerable save|(?:every model|models) in this unit (?:has|have) an? (\d\+) invulnerable save)\.?$/i

/** The invulnerable save in a text that says nothing else; undefined for any other text. */
export function invulnOnlyValue(text: string): string | undefined {
  const [, bare, model, unit] = INVULN_ONLY.exec(text.replace(/\s+/g, ' ').trim()) ?? []
  return bare ?? model ?? unit
}

const FOR_COMPANIONS =
  /^(?:While this model leads a unit, )?(?:(?:[Tt]he other|[Aa]n?) )?([A-Z][A-Z' -]*) models? (?:in the same unit as|that leads|attached to|of a unit that) [^.]* (?:has|have) Feel No Pain (\d)\+\.$/

const FOR_ALL = /^An? (\d)\+ invulnerable save protects every model in the bearer's unit\.$/

/**
 * The saves that one member of an attached unit gives to another: "A CRYPTEK model in the same unit as this one has
 * Feel No Pain 4+." `abilities` must not include those of wargear that the giver doesn't carry.
 */
export const savesFromAttachedUnit = (
  { keywords }: Pick<Datasheet, 'keywords'>,
  { abilities }: Pick<Datasheet, 'abilities'>,
): GivenSave[] =>
  abilities.flatMap(({ description: text }): GivenSave[] => {
    const [, invuln] = FOR_ALL.exec(text) ?? []
    if (invuln) return [{ save: 'invuln', value: Number(invuln), text }]
    const [, whom = '', value] = FOR_COMPANIONS.exec(text) ?? []
    const isMeant = keywords.some((keyword) => norm(keyword) === norm(whom))
    return isMeant ? [{ save: 'fnp', value: Number(value), text }] : []
  })

const OF_OPTION =
  /^(?:• )?(?:(?:It|This unit) has|(?:Their models|Your [A-Z ]+ units) have) an? (\d)\+ invulnerable save\.$/

/**
 * The saves that an option gives to each unit that has it: "It has a 5+ invulnerable save." Texts about "the unit" are
 * left out, because they can depend on its position on the table, as Synaptic Imperatives do.
 */
export const savesFromOption = (text: string): GivenSave[] =>
  sentencesIn(text).flatMap((sentence): GivenSave[] => {
    const value = OF_OPTION.exec(sentence)?.[1]
    return value ? [{ save: 'invuln', value: Number(value), text: sentence }] : []
  })
