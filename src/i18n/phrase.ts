import { tg } from './content'
import { type TextValues, tr, trEnglish, trn } from './tr'

/** A text that each reader sees in their own language: an English catalogue key, and the values that fill it. */
export interface Phrase {
  key: string
  /** The plural, for phrases with a count; `key` is then the singular. */
  other?: string
  count?: number
  vars?: Record<string, PhraseValue>
}

export type PhraseValue =
  string | number | { tg: string } | { list: PhraseValue[]; join?: PhraseValue } | Phrase

const MAX_TEXT = 400
const MAX_VARS = 24
const MAX_ITEMS = 60
const MAX_DEPTH = 4

export function phrase(key: string, vars?: Record<string, PhraseValue>): Phrase {
  return vars ? { key, vars } : { key }
}

export function phraseN(
  count: number,
  key: string,
  other: string,
  vars?: Record<string, PhraseValue>,
): Phrase {
  return vars ? { key, other, count, vars } : { key, other, count }
}

interface Voice {
  text: (key: string, values?: TextValues) => string
  plural: (count: number, one: string, other: string, values?: TextValues) => string
  game: (text: string) => string
}

const LOCAL: Voice = { text: tr, plural: trn, game: tg }

const ENGLISH: Voice = {
  text: trEnglish,
  plural: (count, one, other, values) => trEnglish(count === 1 ? one : other, { n: count, ...values }),
  game: (text) => text,
}

function phraseText({ key, other, count = 0, vars }: Phrase, voice: Voice): string {
  const values =
    vars && Object.fromEntries(Object.entries(vars).map(([name, value]) => [name, valueText(value, voice)]))
  return other === undefined ? voice.text(key, values) : voice.plural(count, key, other, values)
}

function valueText(value: PhraseValue, voice: Voice): string {
  if (typeof value !== 'object') return String(value)
  if ('tg' in value) return voice.game(value.tg)
  if (!('list' in value)) return phraseText(value, voice)
  const join = value.join === undefined ? ', ' : valueText(value.join, voice)
  return value.list.map((item) => valueText(item, voice)).join(join)
}

export const say = (said: Phrase): string => phraseText(said, LOCAL)
export const sayEnglish = (said: Phrase): string => phraseText(said, ENGLISH)
/**
 * The value in the reader's language. `game` translates names; a game with its own way of translating them passes its
 * own function.
 */
export const sayValue = (value: PhraseValue, game = tg): string => valueText(value, { ...LOCAL, game })
export const sayValueEnglish = (value: PhraseValue): string => valueText(value, ENGLISH)

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const isText = (value: unknown): value is string => typeof value === 'string' && value.length <= MAX_TEXT

/** Reads a phrase from a stored record or a message from another phone; null if the value isn't a phrase. */
export function phraseOf(value: unknown, depth = 0): Phrase | null {
  if (!isRecord(value) || depth > MAX_DEPTH) return null
  const { key, other, count, vars } = value
  if (!isText(key) || !key) return null
  const result: Phrase = { key }
  if (other !== undefined || count !== undefined) {
    if (!isText(other) || !other || !Number.isFinite(count)) return null
    result.other = other
    result.count = count as number
  }
  if (vars === undefined) return result
  const entries = isRecord(vars) ? Object.entries(vars) : null
  if (!entries || entries.length > MAX_VARS) return null
  const checked: [string, PhraseValue][] = []
  for (const [name, raw] of entries) {
    const held = /^[A-Za-z0-9_]+$/.test(name) ? checkedValue(raw, depth + 1) : null
    if (held === null) return null
    checked.push([name, held])
  }
  // Unlike an assignment, this treats a variable called "__proto__" like any other.
  result.vars = Object.fromEntries(checked)
  return result
}

export const phraseValueOf = (value: unknown): PhraseValue | null => checkedValue(value, 0)

function checkedValue(value: unknown, depth: number): PhraseValue | null {
  if (typeof value === 'string') return isText(value) ? value : null
  if (typeof value === 'number') return Number.isFinite(value) ? value : null
  if (!isRecord(value) || depth > MAX_DEPTH) return null
  if (value.tg !== undefined) return isText(value.tg) ? { tg: value.tg } : null
  if (value.list === undefined) return phraseOf(value, depth)
  if (!Array.isArray(value.list) || value.list.length > MAX_ITEMS) return null
  const list: PhraseValue[] = []
  for (const item of value.list) {
    const held = checkedValue(item, depth + 1)
    if (held === null) return null
    list.push(held)
  }
  if (value.join === undefined) return { list }
  const join = checkedValue(value.join, depth + 1)
  return join === null ? null : { list, join }
}
