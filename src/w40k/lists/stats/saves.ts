import { isLetter } from '@/i18n/naming'
import type { Datasheet, ModelProfile } from '@/w40k/data/records'
import type { KitRule } from '@/w40k/lists/loadout/summary'

/**
 * Invulnerable saves and Feel No Pain, as a sheet shows them: a digit and "+", with "*" behind a value that holds
 * only in some cases.
 */

export interface SaveRow {
  name: string
  description: string
  /** The kind or section of the row; the datasheet's own abilities have none. */
  tag?: string
}

export interface WargearRow {
  name: 'Invulnerable Save'
  description: string
  kind: 'Wargear'
}

/** A save that an attached character gives. */
export interface LeaderSave {
  save: 'invuln' | 'fnp'
  value: number
  qualified?: boolean
  text: string
}

const INVULN_ROW_NAME = /^\s*invulnerable save\s*$/i
export const INVULN_NAME = /^\s*invulnerable save\b/i
export const FNP_NAME = /^\s*feel no pain\b/i

const BEARER_SAVE =
  /^(?:the bearer|the equipped model) has an? (\d)\+ invulnerable save( against (?:ranged|melee) attacks)?\.?$/i

const QUALIFIER = /\b(?:against|only|other than|improved to|model in this unit)\b/i
const CONDITION =
  /\b(?:while|whilst|if|each time|until|whenever|once per|at the start|at the end|roll|in your|select|choose|when|after|lead|leads|leading|bearer|equipped|within)\b/i

const SUBJECT = '(?:(?:the )?models in this unit|every model in this unit|this unit|this model)'
const NO_PAIN = String.raw`(?:the )?feel no pain (\d)\+(?: ability)?`

/** Each form gives the digit first, then whatever limits the save. */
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

const digitOf = (value: string | undefined): number | undefined => {
  const digit = /\d/.exec(value ?? '')?.[0]
  return digit === undefined ? undefined : Number(digit)
}
const saveText = (digit: string | number, qualified: boolean) => `${digit}+${qualified ? '*' : ''}`

function namedRow(rows: readonly SaveRow[], named: RegExp): string | undefined {
  for (const { name, description } of rows) {
    const digit = named.test(name) && /(\d)\+/.exec(`${name} ${description}`)?.[1]
    if (digit) return saveText(digit, QUALIFIER.test(description))
  }
  return undefined
}

function statedSave(rows: readonly SaveRow[], forms: readonly RegExp[]): string | undefined {
  const found: { digit: string; qualified: boolean }[] = []
  for (const { name, description, tag } of rows) {
    if (tag || INVULN_NAME.test(name) || FNP_NAME.test(name) || !/\d\+/.test(description)) continue
    let conditional = false
    for (const raw of description.replace(/\.\s+/g, '.\n').split(/[\r\n]+/)) {
      if (conditional) break
      const sentence = raw.trim().replace(/^•\s*/, '').replace(/\s+/g, ' ')
      const match = forms.map((form) => form.exec(sentence)).find(Boolean)
      if (match?.[1] && !CONDITION.test(sentence.replace(/\bagainst\b[^,.]*/gi, ''))) {
        found.push({ digit: match[1], qualified: match[2] !== undefined })
      }
      conditional = CONDITION.test(sentence)
    }
  }
  const best = found.sort(
    (a, b) => Number(a.digit) - Number(b.digit) || Number(a.qualified) - Number(b.qualified),
  )[0]
  return best && saveText(best.digit, best.qualified)
}

export const invulnFromRows = (rows: readonly SaveRow[]): string | undefined =>
  namedRow(rows, INVULN_NAME) ?? statedSave(rows, INVULN_FORMS)

export const fnpFromRows = (rows: readonly SaveRow[]): string | undefined =>
  namedRow(rows, FNP_NAME) ?? statedSave(rows, FNP_FORMS)

/** The save that the datasheet prints as an ability of such a name. */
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

/** The save, when the text says nothing but that the model or the unit has it. */
function invulnOnlyValue(text: string): string | undefined {
  const [, bare, model, unit] = INVULN_ONLY.exec(text.replace(/\s+/g, ' ').trim()) ?? []
  return bare ?? model ?? unit
}

// ---- Saves of single models ----

export function kitInvuln(abilities: readonly KitRule[]): string | undefined {
  for (const { text } of abilities) {
    const [, digit, limit] = BEARER_SAVE.exec(text.trim()) ?? []
    if (digit) return saveText(digit, limit !== undefined)
  }
  return undefined
}

/** Model and profile names are compared without case, quote marks and a "[Legends]" behind them. */
const foldProfile = (name: string): string =>
  name
    .trim()
    .toLowerCase()
    .replace(/[‘’]/g, "'")
    .replace(/\s*\[legends\]$/, '')

function namedIn(text: string, name: string): boolean {
  for (let at = text.indexOf(name); at >= 0; at = text.indexOf(name, at + 1)) {
    const behind = text.slice(at + name.length)
    const plurals = [behind, behind.replace(/^s/, ''), behind.replace(/^es/, '')]
    if (!isLetter(text.charAt(at - 1)) && plurals.some((rest) => !isLetter(rest.charAt(0)))) return true
  }
  return false
}

/** The models that a printed invulnerable save is limited to; null when it does not single any out. */
export function invulnHolders(text: string, models: readonly string[]): Set<string> | null {
  const words = text.toLowerCase().replace(/[‘’]/g, "'").replace(/\s+/g, ' ')
  if (!/\bonly\b|\bmodels? in this unit (?:has|have)\b|\bother than\b/.test(words)) return null
  const names = [...new Set(models.map(foldProfile))]
  const named = names.filter((name) => name.length > 2 && namedIn(words, name))
  if (!named.length) return null
  const holders = /\bother than\b/.test(words) ? names.filter((name) => !named.includes(name)) : named
  return holders.length && holders.length < names.length ? new Set(holders) : null
}

interface ProfileRow {
  label?: string
  models?: Readonly<Record<string, number>>
  inv?: string
}

const labelKey = (label: string) => foldProfile(label).replace(/s$/, '')
const ownInvuln = (profile: ModelProfile) => profile.InvSv ?? ''

/** The save printed on the row's own profile, null when it prints none; nothing when the profiles do not differ. */
function printedProfileInvuln(row: ProfileRow, datasheet: Datasheet): string | null | undefined {
  const { statlines } = datasheet
  if (statlines.length < 2 || new Set(statlines.map(ownInvuln)).size < 2) return undefined
  const { label } = row
  const profile = label && statlines.find((line) => labelKey(line.label) === labelKey(label))
  return profile ? ownInvuln(profile) || null : undefined
}

const rollOf = (save: string | null | undefined) => digitOf(save ?? undefined) ?? 99

function sheetInvuln(row: ProfileRow, datasheet: Datasheet, sheet: string | undefined): string | undefined {
  const qualified = Boolean(sheet?.endsWith('*'))
  const printed = printedProfileInvuln(row, datasheet)
  if (printed !== undefined) {
    return sheet && !qualified && rollOf(sheet) < rollOf(printed) ? sheet : (printed ?? undefined)
  }
  if (!qualified || datasheet.statlines.length < 2) return sheet
  const ability = datasheet.abilities.find(
    ({ name, wargearConditional }) => INVULN_NAME.test(name) && !wargearConditional,
  )
  const models = (datasheet.composition?.models ?? []).map((model) => model.name)
  const holders = ability && invulnHolders(ability.description ?? '', models)
  const names = [...(row.label ? [row.label] : []), ...Object.keys(row.models ?? {})].map(foldProfile)
  return !holders || !names.length || names.some((name) => holders.has(name)) ? sheet : undefined
}

/** The invulnerable save to show on one row of characteristics, given the one that the sheet's abilities state. */
export function profileInvuln(
  row: ProfileRow,
  datasheet: Datasheet,
  sheet: string | undefined,
): string | undefined {
  const { inv } = row
  const ofSheet = sheetInvuln(row, datasheet, sheet)
  if (!inv || !ofSheet) return inv ?? ofSheet
  if (rollOf(inv) !== rollOf(ofSheet)) return rollOf(inv) < rollOf(ofSheet) ? inv : ofSheet
  return ofSheet.endsWith('*') && !inv.endsWith('*') ? inv : ofSheet
}

/** Whether an ability row says no more than the invulnerable save that stands in the characteristics. */
export function repeatsInvulnCell(row: SaveRow, rows: readonly SaveRow[]): boolean {
  if (!INVULN_ROW_NAME.test(row.name)) return false
  if (row.tag === 'Wargear') {
    const value = /(\d\+)\s+invulnerable save/i.exec(row.description)?.[1]
    return value !== undefined && invulnFromRows(rows)?.replace('*', '') === value
  }
  const value = row.tag ? undefined : invulnOnlyValue(row.description)
  return value !== undefined && value === invulnFromRows(rows)
}

// ---- Rows that wargear and attached characters add ----

const INVULN_TEXT = /\d\+\s+invulnerable save/i
const WHILE_LEADING = /\bwhile (?:this model|the equipped model|the bearer) (?:leads|is leading)\b/i
const TO_UNIT = /\b(?:models|every model) in (?:the |this |that )?(?:bearer|equipped model)['’]?s unit\b/i
const TO_BEARER = /\b(?:the bearer|the equipped model|this model) has\b/i

export type BearerCount = (name: string) => number

const wargearRow = (description: string): WargearRow => ({
  name: 'Invulnerable Save',
  description,
  kind: 'Wargear',
})

export function wargearInvulnRow(
  battlegear: readonly { name: string; count: number; text: string }[],
  innate: readonly SaveRow[],
  size: number,
  bearers: BearerCount,
): WargearRow | undefined {
  if (invulnFromRows(innate)) return undefined
  const giver = battlegear.find(
    ({ name, text }) =>
      INVULN_TEXT.test(text) &&
      !WHILE_LEADING.test(text) &&
      (TO_UNIT.test(text) || (TO_BEARER.test(text) && (size === 1 || bearers(name) >= size))),
  )
  return giver && wargearRow(giver.text)
}

export function bearerInvulnRow(
  innate: readonly SaveRow[],
  bearers: BearerCount,
  size: number,
): WargearRow | undefined {
  if (size < 1 || invulnFromRows(innate)) return undefined
  const row = innate.find(
    ({ name, description }) => BEARER_SAVE.test(description.trim()) && bearers(name) >= size,
  )
  return row && wargearRow(row.description.trim())
}

export interface LeaderRow {
  name: string
  description: string
  kind: 'Leader'
}

const bestFirst = (a: LeaderSave, b: LeaderSave) =>
  a.value - b.value || Number(Boolean(a.qualified)) - Number(Boolean(b.qualified))

export function leaderSaveRows(saves: readonly LeaderSave[], rows: readonly SaveRow[]): LeaderRow[] {
  const sorted = [...saves].sort(bestFirst)
  const result: LeaderRow[] = []
  const add = (title: string, { value, qualified, text }: LeaderSave) => {
    const name = `${title} ${value}+`
    if (result.some((row) => row.name === name)) return
    result.push({ name, description: qualified ? text : '', kind: 'Leader' })
  }
  const invuln = sorted.find(({ save }) => save === 'invuln')
  if (invuln && invuln.value < rollOf(invulnFromRows(rows))) add('Invulnerable Save', invuln)

  const ownFnp = rollOf(fnpFromRows(rows))
  const plain = sorted.find(({ save, qualified }) => save === 'fnp' && !qualified)
  if (plain && plain.value < ownFnp) add('Feel No Pain', plain)
  const floor = Math.min(ownFnp, plain?.value ?? 7, 7)
  for (const save of sorted) {
    if (save.save === 'fnp' && save.qualified && save.value < floor) add('Feel No Pain', save)
  }
  return result
}
