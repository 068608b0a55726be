import {
  type Lang,
  PLURAL_PREFIX,
  type PluralCategory,
  type PluralForms,
  pluralCategory,
} from '../../src/i18n/tr'

export type TranslationEntry = string | PluralForms

const NO_BREAK = '\u00a0'

/** Sets the no-break spaces of French, which nobody can see while typing. */
export function frenchSpacing(text: string): string {
  return text
    .replace(/[ \u00a0\u202f]?([:;])(?=\s|$)/g, `${NO_BREAK}$1`)
    .replace(/ (?=[?!%])/g, NO_BREAK)
    .replace(/«\s*/g, `«${NO_BREAK}`)
    .replace(/\s*»/g, `${NO_BREAK}»`)
}

/** A translation with the right spaces, however they were typed. */
export const withLocalSpacing = (language: Lang, text: string): string =>
  language === 'fr' ? frenchSpacing(text) : text

/** Finds faults such as a missing placeholder. An empty translation is fine: it is still to be written. */
export function entryFaults(language: Lang, key: string, entry: TranslationEntry): string[] {
  const isPlural = key.startsWith(PLURAL_PREFIX)
  if (typeof entry === 'string') {
    if (isPlural) return ['needs plural forms']
    return entry === '' ? [] : textFaults(language, key.replace(/^[^:{}]+::/, ''), entry)
  }
  if (!isPlural) return ['must be one text']
  const english = key.slice(PLURAL_PREFIX.length)
  const written = Object.entries(entry).filter(([, form]) => form !== '')
  if (written.length === 0) return []
  const missing = pluralCategories(language).filter((category) => !entry[category] && !entry.other)
  return [
    ...missing.map((category) => `lacks the form "${category}"`),
    ...written.flatMap(([, form]) => textFaults(language, english, form, ['{n}'])),
  ]
}

export function pluralCategories(language: Lang): PluralCategory[] {
  return [...new Set(Array.from({ length: 13 }, (_, n) => pluralCategory(language, n)))]
}

function textFaults(language: Lang, english: string, text: string, free: string[] = []): string[] {
  const faults: string[] = []
  // Ignore the placeholders of "a" and "an", since these articles are only filled in for English.
  const names = (value: string) =>
    (value.match(/\{\w+\}/g) ?? [])
      .filter((name) => !free.includes(name) && !/^\{article\d*\}$/.test(name))
      .sort()
      .join(' ')
  if (names(english) !== names(text)) faults.push(`has the placeholders "${names(text)}"`)
  const [before, after] = outerSpaces(english)
  const [shownBefore, shownAfter] = outerSpaces(text)
  // French sets a no-break space before a leading colon or semicolon.
  const leads = shownBefore === before || (language === 'fr' && shownBefore === before + NO_BREAK)
  if (!leads || shownAfter !== after) faults.push('has other spaces at its ends')
  return faults
}

const outerSpaces = (text: string) => [/^\s*/.exec(text)?.[0] ?? '', /\s*$/.exec(text)?.[0] ?? ''] as const
