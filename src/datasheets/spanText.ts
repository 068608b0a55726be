import { tg } from '@/i18n/content'
import type { RulesSpan } from './rulesFormat'

/** "NECRON WARRIORS" and "[LETHAL HITS]": a keyword stands in capitals, also where it is no span of its own. */
const KEYWORDS = /[A-ZÀ-ÖØ-Þ][A-ZÀ-ÖØ-Þ'’-]+(?: [A-ZÀ-ÖØ-Þ][A-ZÀ-ÖØ-Þ'’-]+)*/g

const inCapitals = (text: string, game: typeof tg): string =>
  text.replace(KEYWORDS, (keyword) => {
    const local = game(keyword)
    return local === keyword ? keyword : local.toUpperCase()
  })

/** A run of rules prose, its keywords in the language of their tags. */
export function spanText({ text, caps, keyword, bold }: RulesSpan, game = tg): string {
  // "vehicle" is a word of its sentence, "Vehicle" the keyword.
  if (caps) return (/^[a-z]/.test(text) ? text : game(text)).toUpperCase()
  // Words between two keywords are a run, too, but no name: "or".
  if (!keyword && !bold) return inCapitals(text, game)
  const [, open = '', name = '', close = ''] = /^(\[?)([^[\]]*)(\]?)$/.exec(text) ?? []
  const local = game(name)
  if (local === name) return inCapitals(text, game)
  return open + (name === name.toUpperCase() ? local.toUpperCase() : local) + close
}

/** A rules text that stands in one piece, as on paper. Lines without a translation have that of their keywords. */
export const proseText = (text: string): string =>
  tg(text)
    .split('\n')
    .map((line) => (text.includes(line) ? keywordsOfTags(line) : line))
    .join('\n')

const keywordsOfTags = (line: string): string =>
  inCapitals(
    line.replace(/\[[^[\]]+\]/g, (keyword) => spanText({ text: keyword, keyword })),
    tg,
  )
