import { straightQuotes } from '@/basics/names'
import { WORDS_FOR_AND } from '@/i18n/gearNames'
import {
  LIST_DISPOSITIONS,
  LIST_LANGS,
  LIST_WORD_ALIASES,
  LIST_WORDS,
  type ListLang,
  type ListWord,
} from '@/i18n/listWords'
import { LETTER_CLASS } from '@/i18n/naming'
import { dataLanguage, type Lang, type PluralForms } from '@/i18n/tr'
import { cleanPastedText } from '@/lists/pastedText'

/** Translates an English name, such as a unit's, to a list's language. */
export type LocalNames = (englishName: string) => string | null | undefined

/** Finds a fixed word in lists of one language, and replaces it with the English one. */
export interface ReadingRule {
  re: RegExp
  to: string | ((...groups: string[]) => string)
  /** Whether the word differs from the English one, and so helps to detect the language. */
  telling: boolean
  /** Every text that the rule matches contains one of these, compared in lower case. */
  words: readonly string[]
}

/** Building blocks of the patterns. Their white space never matches a line break. */
const BLANKS = '[ \\u00a0\\u202f]*'
const SPACE = '[^\\S\\n]'
const BOLD = '(?:\\*\\*|__)?'
const LINE = `^(${SPACE}*${BOLD})`
const LINE_END = `(?=${SPACE}*$)`
/** An optional bullet, as written by list builders, chats, mail programs or players. */
const BULLET = `(?:[•◦▪·‣*➤►→–—-]+${BLANKS})?`
const WORD_END = `(?![${LETTER_CLASS}])`
/** A hyphen between two parts of a line. Mail programs turn it into a dash. */
const DASH = `(${SPACE}[–—-]${SPACE})`
/** The end of a heading: "Personnages:", "**Personnages** (200 points)". */
const HEADING_END = `(?=${BLANKS}:?${BOLD}:?${BLANKS}(?:$|[([–—-]?${BLANKS}\\d))`
const COLON = `${BLANKS}:`
/** A number as any language writes it: "2000", "2,000", "2.000" and "2 000". */
const FIGURE = `(\\d[\\d,.]*(?:[ \\u00a0\\u202f]\\d{3})?)`

const escaped = (text: string): string =>
  text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&').replace(/['’]/g, "['’‘`´]")

/** Matches any of the words. Longer ones are tried first, since they may begin with a shorter one. */
const anyOf = (words: readonly string[]): string =>
  `(?:${[...words]
    .sort((a, b) => b.length - a.length)
    .map(escaped)
    .join('|')})`

const formsOf = (forms: PluralForms): string[] => [
  ...new Set(
    [forms.one, forms.few, forms.many, forms.other].flatMap((form) => form?.replace('{n}', '').trim() || []),
  ),
]

/** Short forms of "points" that players write, mostly without brackets: "Boyz 85 Pkt". */
const SHORT_POINTS: Partial<Record<ListLang, readonly string[]>> = { de: ['Pkt', 'Pkte'], es: ['ptos'] }

const LABELS = ['Faction', 'Detachment', 'Battle Size', 'Total', 'Disposition', 'Force Disposition'] as const
const HEADINGS = [
  'CHARACTERS',
  'BATTLELINE',
  'DEDICATED TRANSPORTS',
  'FORTIFICATIONS',
  'ALLIED UNITS',
  'OTHER DATASHEETS',
  'ATTACHED UNITS',
] as const
const SIZES = ['Combat Patrol', 'Incursion', 'Strike Force', 'Onslaught'] as const

/**
 * Rules that replace the fixed words of an army list in `lang` with English ones, such as "Punkte" with "points". They
 * are applied in this order.
 */
export function readingRules(lang: ListLang, names?: LocalNames): ReadingRule[] {
  const local = LIST_WORDS[lang]
  const aliases = LIST_WORD_ALIASES[lang] ?? {}
  const rules: ReadingRule[] = []
  const add = (
    english: string,
    words: readonly string[],
    pattern: string,
    to: ReadingRule['to'],
    flags = 'gim',
  ) =>
    rules.push({
      re: new RegExp(pattern, flags),
      to,
      telling: words.at(-1)!.toLowerCase() !== english.toLowerCase(),
      words: words.map((word) => straightQuotes(word.toLowerCase())),
    })
  const formsFor = (key: ListWord): readonly string[] => [local[key], ...(aliases[key] ?? [])]
  const word = (key: ListWord, before: string, after: string, { to = key as string, flags = 'gim' } = {}) => {
    for (const form of formsFor(key)) add(key, [form], before + escaped(form) + after, `$1${to}`, flags)
  }
  const label = (key: ListWord, before: string) => word(key, before, COLON, { to: `${key}:` })

  for (const key of LABELS) label(key, LINE)
  word('Total', LINE, `(?=${BLANKS}\\d)`)
  word('Battle Ready', LINE, LINE_END)
  word('Built with Quorvel', LINE, WORD_END)
  word('pts', `(\\d)${BLANKS}`, WORD_END, { to: ' pts' })
  word('Warlord', `(·${BLANKS})`, WORD_END)
  word('Allied', `(·${BLANKS})`, WORD_END, { flags: 'gm' })
  for (const key of ['Leads', 'Supports'] as const) label(key, `([└·]${BLANKS})`)
  word('Support', `(·${BLANKS})`, WORD_END, { flags: 'gm' })
  for (const key of ['Enhancement', 'Upgrade'] as const) label(key, `^(${SPACE}*${BULLET})`)
  word('Warlord', DASH, `(?=${SPACE}[–—-]${SPACE}|${SPACE}*$)`)
  for (const key of ['Enhancement', 'Upgrade'] as const) label(key, DASH)
  // The app's own lists name a boxed force in the line with the size: "Battle Size: Combat Patrol: …".
  word('Combat Patrol', `^(${SPACE}*(?:Battle Size:${SPACE}*)?)`, `(?=${COLON})`)
  const colosseum = names?.('King of the Colosseum')
  if (colosseum)
    add(
      'King of the Colosseum',
      [colosseum],
      `^(Battle Size: )${escaped(colosseum)}`,
      '$1King of the Colosseum',
      'gm',
    )
  word('Warlord', `^(${SPACE}*${BULLET})`, LINE_END)
  // The Warlord mark after a unit's name: "Boss (Kriegsherr, Krone)", "Boss - Kriegsherr (95 Punkte)".
  word('Warlord', `([(,+:]${BLANKS}|${SPACE}[–—-]${SPACE})`, `(?!${SPACE}*[${LETTER_CLASS}])`)

  const roles = new Map(
    (['Leader', 'Support', 'Bodyguard'] as const).flatMap((key) =>
      formsFor(key).map((form) => [form.toLowerCase(), key] as const),
    ),
  )
  // Recognise "Attached as" by the role after it, since its translation changes with the unit's gender and number.
  add(
    'Attached as',
    [...roles.keys()],
    `^(${SPACE}*${BULLET})(?!attached as)[^\\s:•][^:\\n•]{2,40}:${BLANKS}` +
      `(${anyOf([...roles.keys()])})${BLANKS}(?:\\([^()\\n]{0,60}\\))?${LINE_END}`,
    (_, before = '', role = '') => `${before}Attached as: ${roles.get(role.toLowerCase())}`,
  )
  for (const key of HEADINGS) word(key, LINE, HEADING_END)
  for (const form of formsFor('Attached unit')) {
    // The number may come last or after the first word: "Unité Attachée 1", "Unité 1 Attachée".
    const [first = '', ...rest] = form.split(' ').map(escaped)
    const last = rest.join(' ')
    add(
      'Attached unit',
      [form.split(' ').at(-1)!],
      `${LINE}${first} (?:${last}${BLANKS}(\\d+)|(\\d+) ${last})${LINE_END}`,
      (_, before = '', one = '', other = '') => `${before}Attached unit ${one || other}`,
    )
  }

  const points = formsOf(local.points)
  add('points', points, `\\(${FIGURE}${BLANKS}${anyOf(points)}\\)`, '($1 points)')
  const detachmentPoints = [...formsOf(local['Detachment Points']), ...(aliases['Detachment Points'] ?? [])]
  add(
    'Detachment Points',
    detachmentPoints,
    `^([^\\n(]*)\\((\\d+)${BLANKS}${anyOf(detachmentPoints)}\\)`,
    (_, detachments = '', n = '') =>
      `${detachments.split(` ${WORDS_FOR_AND[lang]} `).join(' and ')}(${n} Detachment Point${n === '1' ? '' : 's'})`,
  )
  add('points', points, `${LINE}${anyOf(points)}${COLON}`, '$1Points:')
  const written = [...points, ...(SHORT_POINTS[lang] ?? [])]
  add('points', written, `${FIGURE}${BLANKS}${anyOf(written)}${WORD_END}`, '$1 points')
  for (const key of SIZES) word(key, LINE, `(?=${BLANKS}[(\\d])`)
  // Force Dispositions only help to detect the list's language here. They are translated later, together with the names
  // of units.
  const dispositions = LIST_DISPOSITIONS[lang] ?? []
  if (dispositions.length) add('', dispositions, `(?:^|-)${SPACE}*${anyOf(dispositions)}${LINE_END}`, '$&')
  return rules
}

const rulesOf = new Map<ListLang, ReadingRule[]>()

/** The rules that could match a text. */
function inPlay(rules: readonly ReadingRule[], text: string): ReadingRule[] {
  const folded = straightQuotes(text.toLowerCase())
  return rules.filter(({ words }) => words.some((word) => folded.includes(word)))
}

/** The language in which a pasted list is written. */
export function detectListLanguage(pasted: string): Lang {
  const text = cleanPastedText(pasted)
  // Fall back to the language of the game data: a list of only units and points may have no words that tell its
  // language.
  let best: { lang: Lang; matches: number } = { lang: dataLanguage(), matches: 0 }
  for (const lang of LIST_LANGS) {
    const rules = rulesOf.get(lang) ?? readingRules(lang)
    rulesOf.set(lang, rules)
    let matches = 0
    for (const { re, telling } of inPlay(rules, text)) if (telling) matches += text.match(re)?.length ?? 0
    // "85 pkt" may be German or Polish, so prefer the language of the game data.
    const isEven = matches > 0 && matches === best.matches && lang === dataLanguage()
    if (matches > best.matches || isEven) best = { lang, matches }
  }
  return best.lang
}

/** The list with its fixed words in English. Names of the game stay as they are. */
export function normalizeListText(text: string, lang: ListLang, names?: LocalNames): string {
  return inPlay(readingRules(lang, names), text).reduce(
    (now, { re, to }) => now.replace(re, to as string),
    text,
  )
}
