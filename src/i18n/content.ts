import { createSignal } from '@/platform/signal'
import { ruleTitle } from './naming'
import { mapLines, sentencesOf } from './sentences'
import { languageState } from './state'
import { colonInLanguage, diceInLanguage, type TranslationCatalog } from './tr'

/** The game texts of one language. Their keys are hashes of the English texts. */
export interface ContentPack {
  /** Content key → translation. */
  t?: Readonly<Record<string, string>>
  /** Finds names written in another case: hash of the name in lower case → hash of the name as printed. */
  f?: Readonly<Record<string, string>>
  /**
   * Content keys of unit and model names, made from the names in lower case. Players can choose to see these names in
   * English.
   */
  n?: readonly string[]
  /** Content keys of texts that stay in English. */
  u?: readonly string[]
  /** English keyword, translated keyword. */
  kw?: readonly (readonly [english: string, translated: string])[]
}

type Tables = Pick<ContentPack, 't' | 'f'> & { rules?: ContentPack['t'] }

const content = {
  pack: {} as Tables,
  hasNames: false,
  englishNames: new Set<string>(),
  untranslated: new Set<string>(),
  keywords: new Map<string, string>(),
}

export function contentNormal(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

export function contentKey(text: string): string {
  return cyrb53(contentNormal(text)).toString(36)
}

const foldedKey = (text: string) => contentKey(text.toLowerCase())

function cyrb53(text: string): number {
  let h1 = 0xdeadbeef
  let h2 = 0x41c6ce57
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i)
    h1 = Math.imul(h1 ^ code, 2654435761)
    h2 = Math.imul(h2 ^ code, 1597334677)
  }
  h1 = Math.imul(h1 ^ (h1 >>> 16), 2246822507) ^ Math.imul(h2 ^ (h2 >>> 13), 3266489909)
  h2 = Math.imul(h2 ^ (h2 >>> 16), 2246822507) ^ Math.imul(h1 ^ (h1 >>> 13), 3266489909)
  return (h2 & 0x1fffff) * 0x100000000 + (h1 >>> 0)
}

/** Whether a text is a name rather than a sentence. Names are also found if written in another case. */
export function isFoldableName(text: string): boolean {
  return text.length <= 60 && !/[\n\r]/.test(text) && !/[.:;]$/.test(text.trim())
}

/** A multi-line text with its spacing made uniform. */
export function contentLines(text: string): string {
  return text
    .trim()
    .split('\n')
    .map(contentNormal)
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
}

export interface NameParts {
  pre: string
  body: string
  mode?: string
  post: string
}

/** The parts of "➤ Plasma pistol - supercharge (Codex)"; null for a plain name. */
export function contentParts(text: string): NameParts | null {
  const [, pre = '', body = '', mode, post = ''] =
    /^(➤\s*)?([\s\S]+?)(?:\s+-\s+([\s\S]+?))?(\s+\(Codex\))?$/.exec(text.trim()) ?? []
  return pre || mode || post ? { pre, body, mode, post } : null
}

function entryOf(table: Readonly<Record<string, string>> | undefined, key: string): string | null {
  const entry = table?.[key]
  return typeof entry === 'string' && entry !== '' ? entry : null
}

function lookupIn({ t, f, rules }: Tables, text: string): string | null {
  const key = contentKey(text)
  const exact = entryOf(rules, key) ?? entryOf(t, key)
  if (exact || !isFoldableName(text)) return exact
  const folded = foldedKey(text)
  const named = entryOf(f, folded)
  return entryOf(t, folded) ?? (named && entryOf(t, named))
}

function lookupContent(text: string): string | null {
  if (languageState.dataLanguage === 'en') return languageState.isGameText?.(text) ? text : null
  if (keptInEnglish(text)) return null
  const translation = lookupIn(content.pack, text)
  if (!translation || text.includes('\n')) return translation
  // Translations of long names have the line break of the printed card. Replace it if the English text is on one line.
  const line = translation.replace(/[ \t\r]*\n\s*/g, ' ')
  // Units' names are marked in sentences: "<Howling Banshees>", "<BLOOD CLAWS>". Show them as the player reads them
  // elsewhere, translated or in English.
  return line.replace(/<([^<>]+)>/g, (_, name: string) => inItsCase(name, tg(name)))
}

const keptInEnglish = (text: string) =>
  content.englishNames.size > 0 && content.englishNames.has(foldedKey(text))

function plainEntry(catalog: TranslationCatalog | null | undefined, text: string): string | null {
  const entry = catalog?.get(text)
  return typeof entry === 'string' && entry !== '' ? entry : null
}

/** Translates a game text into the language of the game data. */
export function tg(text: string): string {
  if (!text || (languageState.language === 'en' && languageState.dataLanguage === 'en')) return text
  const known = languageState.gameTexts.get(text)
  if (known !== undefined) return known
  const result = translated(text) ?? text
  languageState.gameTexts.set(text, result)
  return result
}

function translated(text: string): string | null {
  if (keptInEnglish(text)) return text
  const whole = lookupContent(text)
  if (whole) return whole
  if (content.untranslated.size > 0 && content.untranslated.has(contentKey(text))) return text
  return (
    sentencedText(text) ??
    fromParts(text, lookupContent) ??
    plainEntry(languageState.catalog, text) ??
    dicedText(text) ??
    valuedText(text) ??
    countedText(text) ??
    labelledText(text) ??
    pairedText(text) ??
    antiText(text) ??
    suffixedText(text) ??
    linedText(text)
  )
}

function fromParts(text: string, lookup: (part: string) => string | null): string | null {
  const parts = contentParts(text)
  if (!parts) return null
  const { pre, body, mode, post } = parts
  const whole = mode && lookup(`${body} - ${mode}`)
  const result = pre + (whole || (lookup(body) ?? body) + (mode ? ` - ${lookup(mode) ?? mode}` : '')) + post
  return result === text ? null : result
}

/** Translates a value with dice, perhaps in inches: "2D6+3", "D6\"". */
function dicedText(text: string): string | null {
  const local = /^[\dD+"]+$/.test(text) ? diceInLanguage(languageState.dataLanguage, text) : text
  return local === text ? null : local
}

/** Translates a keyword with a value that no card prints, since an effect can raise it: "Melta 7". */
function valuedText(text: string): string | null {
  const [, keyword, value = ''] = /^(\D+?)(\s+\d*D?\d+(?:\+\d*)?"?)$/.exec(text) ?? []
  const local = keyword && lookupContent(keyword)
  return local ? local + diceInLanguage(languageState.dataLanguage, value) : null
}

/** Translates a name with a count: "2x Bolt pistol". */
function countedText(text: string): string | null {
  const [, count, rest] = /^(\d+\s*[×x]\s*)(\S.*)$/.exec(text) ?? []
  if (!count || !rest) return null
  const name = tg(rest)
  return name === rest ? null : count + name
}

/** Translates a label in capitals and the text after it: "WHEN: Your Command phase". */
function labelledText(text: string): string | null {
  const [, english, value] = /^([A-Z][A-Z ]{1,23}):[ \t]+(\S.*)$/.exec(text) ?? []
  if (!english || !value) return null
  const label = languageState.language === 'en' ? english : plainEntry(languageState.catalog, english)
  return label && `${label}${colonInLanguage(languageState.language)} ${tg(value)}`
}

/** Translates two names with a colon between them: "Oath of Moment: Guided Fire". */
function pairedText(text: string): string | null {
  const [, first, second] = /^([^:]{2,60}): ([^:]{2,80})$/.exec(text) ?? []
  const one = first && lookupContent(first)
  const two = second && (lookupContent(second) ?? targetsText(second))
  return one && two ? `${one}${colonInLanguage(languageState.dataLanguage)} ${two}` : null
}

/** Translates an Anti keyword: "Anti-Monster/Vehicle 4+". */
function antiText(text: string): string | null {
  const [, targets, roll] = /^Anti-(.+?)(\s+\d\+)$/i.exec(text) ?? []
  const local = targets && targetsText(targets, 'anti::')
  return local ? `Anti-${local}${roll}` : null
}

/** Translates keywords separated by slashes, with or without "non-": "non-Monster/Vehicle". */
function targetsText(text: string, context = ''): string | null {
  const [, negated, list = ''] = /^(non-)?(.+)$/i.exec(text) ?? []
  const names = list.split('/').map(lookupContent)
  if (names.includes(null)) return null
  const keywords = names.join('/')
  if (!negated) return keywords
  const template = plainEntry(languageState.dataCatalog, `${context}non-{keywords}`) ?? 'non-{keywords}'
  return template.replace('{keywords}', () => keywords)
}

/** Translates a name that is followed by parentheses or a number: "Intercessor (Sergeant) #2". */
function suffixedText(text: string): string | null {
  const number = / #\d+$/.exec(text)?.[0] ?? ''
  const unnumbered = number ? text.slice(0, -number.length) : text
  const [, before, inner] = /^([\s\S]*) \(([^()]*)\)$/.exec(unnumbered) ?? []
  if (!number && inner === undefined) return null
  const name = lookupContent(before ?? unnumbered)
  return name && name + (inner === undefined ? '' : ` (${eachOf(inner)})`) + number
}

/** Translates each name in a list: "Aura, Psychic". */
const eachOf = (names: string): string => names.split(', ').map(tg).join(', ')

/**
 * Translates a text such as "Strike: Re-roll Wound rolls of 1. It ends with the phase." sentence by sentence. Returns
 * null if it can't translate every sentence.
 */
function sentencedText(text: string): string | null {
  if (text.includes('\n') || !/[.!?:]$/.test(text)) return null
  const sentences = sentencesOf(text).map(({ label, text: sentence }) => {
    // A text in capitals only is a name or a value, and stays as it is.
    const local = lookupContent(sentence) ?? (/[a-z]{2}/.test(sentence) ? null : sentence)
    return label && local
      ? `${localLabel(label)}${colonInLanguage(languageState.dataLanguage)} ${local}`
      : local
  })
  return sentences.includes(null) ? null : sentences.join(' ')
}

/**
 * Translates the label before a colon, as in "Strike: Re-roll …". A label that also names something else has an entry
 * of its own, such as "label::Strike".
 */
const localLabel = (label: string) => inItsCase(label, entryApart('label', label) ?? tgRule(label))

/**
 * Puts a translation in capitals if the English text is in capitals. Parentheses stay as they are, as in "DEATHLY
 * TERROR (Aura)".
 */
function inItsCase(english: string, local: string): string {
  const [name = ''] = english.split('(', 1)
  return name === name.toUpperCase() ? local.replace(/^[^(]+/, (start) => start.toUpperCase()) : local
}

/**
 * The names before a colon in a rules text, as in "Lethal Hits: …", each in English and translated. Both are needed,
 * since lines without a translation stay in English.
 */
export const translatedLabels = (text: string): string[] =>
  text
    .split('\n')
    .flatMap(sentencesOf)
    .flatMap(({ label }) => (label ? [label, localLabel(label)] : []))

function linedText(text: string): string | null {
  if (!text.includes('\n')) return null
  const result = mapLines(text, (line) => inItsCase(line, tg(line)))
  return result === text ? null : result
}

/**
 * Translates a rule's name, or returns it in title case. If the name also means something else, it has its own entry,
 * such as "rule::Overlord".
 */
export function tgRule(name: string): string {
  const apart = entryApart('rule', name)
  if (apart) return apart
  const shown = tg(name)
  if (shown !== name) return shown
  // The kind of rule is translated even if the name stays in English: "Visions (Aura, Psychic)".
  return ruleTitle(name).replace(/(?<= \()[^()]+(?=\)$)/, eachOf)
}

/** Translates a model's name. One that also names a weapon has an entry of its own: "model::Flamer". */
export const tgModel = (name: string): string => entryApart('model', name) ?? tg(name)

/**
 * Translates a Horus Heresy text line by line. Only sentences, dice and names with an entry such as "hh3::Glancing Hit"
 * are translated. All other names stay in English, since the game prints them only in English.
 */
export const tgHeresy = (text: string): string =>
  mapLines(
    text,
    (line) => entryApart('hh3', line) ?? (/[.:]$|\. /.test(line) ? tg(line) : (dicedText(line) ?? line)),
  )

function entryApart(kind: 'rule' | 'model' | 'label' | 'hh3', name: string): string | undefined {
  const shown = tg(`${kind}::${name}`)
  return shown.startsWith(`${kind}::`) ? undefined : shown
}

/** Whether the installed language translates the names of units and models. */
export const hasTranslatedUnitNames = (): boolean => content.hasNames

export interface InstallContentOptions {
  englishNames?: boolean
  /** Set if the app is translated, but not its game data. This pack shows which texts are game data. */
  index?: ContentPack | null
}

export function installContent(pack: ContentPack | null, options: InstallContentOptions = {}): void {
  content.pack = { t: pack?.t, f: pack?.f }
  content.hasNames = Boolean(pack?.n?.length)
  content.englishNames = new Set(options.englishNames ? pack?.n : [])
  content.untranslated = new Set(pack?.u)
  content.keywords = new Map(pack?.kw?.map(([english, local]) => [local.toLowerCase(), english]))
  languageState.isGameText = options.index ? gameTextIndex(options.index) : null
  languageState.gameTexts.clear()
}

/** Adds the texts of rules, which are a separate pack and arrive after the start. */
export function installRuleTexts(pack: ContentPack | null): void {
  content.pack = { ...content.pack, rules: pack?.t }
  languageState.gameTexts.clear()
}

const textsChanged = createSignal()
/** Subscribes to translations that arrive after their texts have been shown. */
export const onTextsChanged = textsChanged.on

/** Installs texts that arrive after the start. Listeners are notified only if a text that was already shown changes. */
export function installLateTexts(install: () => void): void {
  const shown = [...languageState.gameTexts]
  install()
  if (shown.some(([english, text]) => tg(english) !== text)) textsChanged.emit()
}

function gameTextIndex({ t = {}, f = {} }: ContentPack): (text: string) => boolean {
  return (text) => {
    if (Object.hasOwn(t, contentKey(text))) return true
    if (!isFoldableName(text)) return false
    const folded = foldedKey(text)
    return Object.hasOwn(t, folded) || Object.hasOwn(f, folded)
  }
}

/** Translates a name with the given pack, whether or not that is installed. */
export function nameInPack(
  pack: ContentPack,
  name: string,
  catalog?: TranslationCatalog | null,
): string | null {
  const lookup = (part: string) => lookupIn(pack, part)
  return lookup(name) ?? fromParts(name, lookup) ?? plainEntry(catalog, name)
}

/** The translation of a name, even if the player has chosen to see names in English. Null if there is none. */
export function shownName(name: string): string | null {
  return languageState.dataLanguage === 'en' ? null : nameInPack(content.pack, name, languageState.catalog)
}

/** Turns a keyword of the game data's language back into English: "Trefferhagel W3" becomes "Sustained Hits D3". */
export function keywordEnglish(keyword: string): string {
  const printed = keyword.trim().toLowerCase()
  const whole = content.keywords.get(printed)
  if (whole) return whole
  const [, name, space, value] = /^(.*?)(\s+)(\d*[dwk]?\d+(?:\+\d*)?)$/i.exec(keyword.trim()) ?? []
  const english = name && content.keywords.get(name.toLowerCase())
  // Turn the German W6 and the Polish K6 back into D6.
  return english ? english + space + value?.replace(/[wk]/i, 'D') : keyword
}
