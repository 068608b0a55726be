import { LIST_LANGS, LIST_WORD_ALIASES, LIST_WORDS, type ListLang, type ListWord } from '@/i18n/listWords'
import type { Lang, PluralForms } from '@/i18n/tr'

/** The name of something of the game in a list's language. */
export type LocalNames = (englishName: string) => string | null | undefined

/** How a fixed word of one language's lists is found and written in English. */
export interface ReadingRule {
  re: RegExp
  to: string | ((...groups: string[]) => string)
  /** The word differs from the English one, and so tells the language. */
  telling: boolean
  /** One of these is in every text that the rule finds, compared in lower case. */
  words: readonly string[]
}

/** Pieces of the patterns. White space never reaches into another line. */
const BLANKS = '[ \\u00a0]*'
const SPACE = '[^\\S\\n]'
const LINE = `^(${SPACE}*)`
const LINE_END = `(?=${SPACE}*$)`
/** The phone's engine knows no Unicode classes in patterns. */
const WORD_END = '(?![A-Za-z\\u00c0-\\u024f\\u0300-\\u036f])'
const DASH = `(${SPACE}-${SPACE})`
const COLON = `${BLANKS}:`

const escaped = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')

/** The longer first, so that none is taken for the start of another. */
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
const KEYWORD_CHOICES = ['Daemonic Allegiance', 'Mark of Chaos'] as const

/** The rules of a language, in the order in which they are applied. */
export function readingRules(lang: ListLang, names?: LocalNames): ReadingRule[] {
  const local = LIST_WORDS[lang]
  const rules: ReadingRule[] = []
  const add = (
    english: string,
    words: readonly string[],
    pattern: string,
    to: ReadingRule['to'],
    flags = 'gm',
  ) =>
    rules.push({
      re: new RegExp(pattern, flags),
      to,
      telling: words.at(-1)!.toLowerCase() !== english.toLowerCase(),
      words: words.map((word) => word.toLowerCase()),
    })
  const word = (key: ListWord, before: string, after: string, { to = key as string, flags = 'gm' } = {}) =>
    add(key, [local[key]], before + escaped(local[key]) + after, `$1${to}`, flags)
  const anyCase = { flags: 'gim' }
  const withAliases = (key: 'Enhancement' | 'Upgrade', before: string) => {
    for (const name of [local[key], ...(LIST_WORD_ALIASES[lang]?.[key] ?? [])])
      add(key, [name], before + escaped(name) + COLON, `$1${key}:`)
  }

  for (const key of LABELS) word(key, LINE, COLON, { to: `${key}:`, flags: 'gim' })
  word('Battle Ready', LINE, LINE_END, anyCase)
  word('Built with Quorvel', LINE, WORD_END, anyCase)
  word('pts', `(\\d)${BLANKS}`, WORD_END, { to: ' pts' })
  word('Warlord', `(·${BLANKS})`, WORD_END)
  word('Allied', `(·${BLANKS})`, WORD_END)
  for (const key of ['Leads', 'Supports'] as const) word(key, `([└·]${BLANKS})`, COLON, { to: `${key}:` })
  word('Support', `(·${BLANKS})`, WORD_END)
  withAliases('Enhancement', `^(${SPACE}*[·•]${BLANKS})`)
  withAliases('Upgrade', `^(${SPACE}*[·•]${BLANKS})`)
  word('Warlord', DASH, `(?=${SPACE}-${SPACE}|${SPACE}*$)`)
  withAliases('Enhancement', DASH)
  withAliases('Upgrade', DASH)
  // The app's own lists name a boxed force behind the size's label.
  word('Combat Patrol', `^(${SPACE}*(?:Battle Size:${SPACE}*)?)`, `(?=${COLON})`, anyCase)
  for (const choice of KEYWORD_CHOICES) {
    const name = names?.(choice)
    if (name && name.toLowerCase() !== choice.toLowerCase())
      add(choice, [name], `^(${SPACE}*·${BLANKS})${escaped(name)}${COLON}`, `$1${choice}:`)
  }
  const colosseum = names?.('King of the Colosseum')
  if (colosseum)
    add(
      'King of the Colosseum',
      [colosseum],
      `^(Battle Size: )${escaped(colosseum)}`,
      '$1King of the Colosseum',
    )
  word('Warlord', `^(${SPACE}*•${BLANKS})`, LINE_END)

  const english = (keys: readonly ListWord[]) => new Map(keys.map((key) => [local[key].toLowerCase(), key]))
  const roles = english(['Leader', 'Support', 'Bodyguard'])
  const kinds = english(['Character', 'Battleline'])
  add(
    'Attached as',
    [local['Attached as']],
    `^(${SPACE}*•${BLANKS})${escaped(local['Attached as'])}${COLON}${BLANKS}(${anyOf([...roles.keys()])})${BLANKS}` +
      `\\((${anyOf([...kinds.keys()])})?\\)`,
    (_, before = '', role = '', kind = '') =>
      `${before}Attached as: ${roles.get(role.toLowerCase())} (${kinds.get(kind.toLowerCase()) ?? ''})`,
    'gim',
  )
  for (const key of HEADINGS) word(key, LINE, LINE_END, anyCase)
  word('Attached unit', LINE, `${BLANKS}(?=\\d)`, { to: 'Attached unit ', flags: 'gim' })

  const points = formsOf(local.points)
  add('points', points, `\\((\\d[\\d,.]*)${BLANKS}${anyOf(points)}\\)`, '($1 points)', 'gim')
  const detachmentPoints = formsOf(local['Detachment Points'])
  add(
    'Detachment Points',
    detachmentPoints,
    `\\((\\d+)${BLANKS}${anyOf(detachmentPoints)}\\)`,
    (_, n = '') => `(${n} Detachment Point${n === '1' ? '' : 's'})`,
    'gim',
  )
  for (const key of SIZES) word(key, LINE, `(?=${BLANKS}\\()`, anyCase)
  return rules
}

const rulesOf = new Map<ListLang, ReadingRule[]>()

/** Those that may find something in a text, which is given in lower case. */
const inPlay = (rules: readonly ReadingRule[], lower: string): ReadingRule[] =>
  rules.filter(({ words }) => words.some((word) => lower.includes(word)))

/** The language in which a pasted list is written. */
export function detectListLanguage(text: string): Lang {
  const lower = text.toLowerCase()
  let best: { lang: Lang; matches: number } = { lang: 'en', matches: 0 }
  for (const lang of LIST_LANGS) {
    const rules = rulesOf.get(lang) ?? readingRules(lang)
    rulesOf.set(lang, rules)
    let matches = 0
    for (const { re, telling } of inPlay(rules, lower)) if (telling) matches += text.match(re)?.length ?? 0
    if (matches > best.matches) best = { lang, matches }
  }
  return best.lang
}

/** The list with its fixed words in English. Names of the game stay as they are. */
export function normalizeListText(text: string, lang: ListLang, names?: LocalNames): string {
  return inPlay(readingRules(lang, names), text.toLowerCase()).reduce(
    (now, { re, to }) => now.replace(re, to as string),
    text,
  )
}
