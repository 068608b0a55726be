import { languageState } from './state'

export type Lang = 'en' | 'de' | 'fr' | 'es' | 'it' | 'pl'
export type LangPref = Lang | 'auto'
export type DataLangPref = Lang | 'same'
export type PluralCategory = 'one' | 'few' | 'many' | 'other'
export type PluralForms = Partial<Record<PluralCategory, string>>

/** English text → translation; "~" + English plural → its forms; context + "::" + English text → translation. */
export type TranslationCatalog = ReadonlyMap<string, string | PluralForms>

export type TextValue = string | number | boolean | null | undefined
export type TextValues = Readonly<Record<string, TextValue>>

export const PLURAL_PREFIX = '~'
export const CONTEXT_MARK = '::'

/** Marks a text for translation where it is written; `tr` translates it where it is shown. */
export function trk<T extends string>(text: T): T {
  return text
}

export interface LanguageInfo {
  code: Lang
  name: string
  english: string
  locale: string
}

export const LANGUAGES: readonly LanguageInfo[] = [
  { code: 'en', name: 'English', english: trk('English'), locale: 'en-GB' },
  { code: 'de', name: 'Deutsch', english: trk('German'), locale: 'de-DE' },
  { code: 'fr', name: 'Français', english: trk('French'), locale: 'fr-FR' },
  { code: 'es', name: 'Español', english: trk('Spanish'), locale: 'es-ES' },
  { code: 'it', name: 'Italiano', english: trk('Italian'), locale: 'it-IT' },
  { code: 'pl', name: 'Polski', english: trk('Polish'), locale: 'pl-PL' },
]

export const TRANSLATED: readonly Lang[] = LANGUAGES.map((row) => row.code).filter((code) => code !== 'en')

const LOCALES = new Map(LANGUAGES.map((row) => [row.code, row.locale]))

export const currentLanguage = (): Lang => languageState.language
export const dataLanguage = (): Lang => languageState.dataLanguage

/** Installs a language for both the app and the game data. */
export function installCatalog(language: Lang, catalog: TranslationCatalog): void {
  languageState.language = languageState.dataLanguage = language
  languageState.catalog = languageState.dataCatalog = language === 'en' ? new Map() : catalog
  languageState.isGameText = null
  languageState.gameTexts.clear()
}

/** Gives the game data a language of its own. Call this after `installCatalog`, which sets both languages. */
export function installDataLanguage(language: Lang, catalog: TranslationCatalog): void {
  languageState.dataLanguage = language
  languageState.dataCatalog = language === 'en' ? new Map() : catalog
  languageState.gameTexts.clear()
}

const show = (value: TextValue) =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : ''

const PLACEHOLDER = /\{([A-Za-z0-9_]+)\}/g

function fill(text: string, values?: TextValues): string {
  if (!values || !text.includes('{')) return text
  return text.replace(PLACEHOLDER, (whole, name: string) =>
    Object.hasOwn(values, name) ? show(values[name]) : whole,
  )
}

function plainEntry(catalog: TranslationCatalog, key: string, english: string): string {
  const entry = catalog.get(key)
  return typeof entry === 'string' && entry !== '' ? entry : english
}

export function tr(text: string, values?: TextValues): string {
  return fill(plainEntry(languageState.catalog, text, text), values)
}

/** "Combat Drugs: Hypex", with the space that some languages put before the colon. */
export const joinWithColon = (name: TextValue, text: TextValue): string =>
  tr('{name}: {text}', { name, text })

/** French puts a non-breaking space before the colon. */
export const colonInLanguage = (language: Lang): string => (language === 'fr' ? '\u00a0:' : ':')

const DIE: Partial<Record<Lang, string>> = { de: 'W', pl: 'K' }

/** Turns "2D6+3" into "2W6+3": some languages have another letter for dice. */
export const diceInLanguage = (language: Lang, text: string): string =>
  text.replace(/D(?=[36])/g, DIE[language] ?? 'D')

export function trEnglish(text: string, values?: TextValues): string {
  return fill(text, values)
}

/** Translates a text by its context: in German, "Save" is "Speichern", but as a "stat" it is "Rüstungswurf". */
export function trc(context: string, text: string, values?: TextValues): string {
  const catalog =
    context === 'stat' || context === 'stat-short' ? languageState.dataCatalog : languageState.catalog
  return fill(plainEntry(catalog, context + CONTEXT_MARK + text, text), values)
}

/** The singular or plural for a count, which also fills "{n}". */
export function trn(count: number, one: string, other: string, values?: TextValues): string {
  const forms = languageState.catalog.get(PLURAL_PREFIX + other)
  const translated =
    typeof forms === 'object'
      ? (forms[pluralCategory(languageState.language, count)] ?? forms.other)
      : undefined
  return fill(translated || (count === 1 ? one : other), { n: count, ...values })
}

export function pluralCategory(language: string, count: number): PluralCategory {
  const n = Math.trunc(Math.abs(count))
  if (language === 'fr') return n <= 1 ? 'one' : 'other'
  if (n === 1) return 'one'
  if (language !== 'pl') return 'other'
  const last = n % 10
  const teen = n % 100 >= 12 && n % 100 <= 14
  return last >= 2 && last <= 4 && !teen ? 'few' : 'many'
}

export const isLang = (value: unknown): value is Lang => LOCALES.has(value as Lang)
export const isLangPref = (value: unknown): value is LangPref => value === 'auto' || isLang(value)
export const isDataLangPref = (value: unknown): value is DataLangPref => value === 'same' || isLang(value)

export function chosenLanguagePref(page: unknown, stored: unknown): LangPref {
  if (isLangPref(page)) return page
  return isLangPref(stored) ? stored : 'auto'
}

/** The language of a locale tag such as "de-AT" or "de_AT", if the app speaks it. */
export function matchLanguage(tag: string | null | undefined): Lang | null {
  const code = (tag ?? '').toLowerCase().replace(/_/g, '-').split('-')[0]
  return isLang(code) ? code : null
}

/** Formats a date in the app's language; null in English, for which callers have a format of their own. */
export function formatDateLocal(date: Date, options: Intl.DateTimeFormatOptions): string | null {
  if (languageState.language === 'en' || Number.isNaN(date.getTime())) return null
  try {
    return date.toLocaleDateString(LOCALES.get(languageState.language), options)
  } catch {
    return null
  }
}

const SHORT_MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']

/** "7 Mar 2025", whatever the language. The device's own formats would take a moment to load. */
export const englishDate = (date: Date): string =>
  `${date.getDate()} ${SHORT_MONTHS[date.getMonth()]} ${date.getFullYear()}`

export function formatNumberLocal(value: number): string {
  try {
    return value.toLocaleString(LOCALES.get(languageState.language))
  } catch {
    return String(value)
  }
}

/** Writes a text's decimals as the app's language does: "2.5" has a comma in all but English. */
export const withLocalDecimals = (text: string): string =>
  languageState.language === 'en' ? text : text.replace(/(\d)\.(?=\d)/g, '$1,')

export function ordinalLabel(n: number): string {
  switch (languageState.language) {
    case 'de':
    case 'pl':
      return `${n}.`
    case 'fr':
      return n === 1 ? '1ER' : `${n}E`
    case 'es':
      return `${n}.ª`
    case 'it':
      return `${n}ª`
    default: {
      const teen = n % 100 >= 11 && n % 100 <= 13
      return n + (teen ? 'TH' : (['TH', 'ST', 'ND', 'RD'][n % 10] ?? 'TH'))
    }
  }
}

const MONTHS = 'january february march april may june july august september october november december'.split(
  ' ',
)

/** Translates a date as it is printed in the game's English documents: "12 March 2025", or "March 2025". */
export function printedDateLocal(text: string): string {
  const [, day, word, year] = /^(?:(\d{1,2}) )?([A-Za-z]+) (\d{4})$/.exec(text.trim()) ?? []
  const month = MONTHS.indexOf((word ?? '').toLowerCase())
  if (month < 0) return text
  const date = new Date(Date.UTC(Number(year), month, Number(day ?? 1), 12))
  const options = { month: 'long', year: 'numeric', timeZone: 'UTC' } as const
  return formatDateLocal(date, day ? { ...options, day: 'numeric' } : options) ?? text
}
