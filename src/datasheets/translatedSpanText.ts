import { tg } from '@/i18n/content'
import type { RulesSpan } from './rulesFormat'

/**
 * Finds keywords by their capitals, even in a run that isn't marked as a keyword: "NECRON WARRIORS", "[LETHAL HITS]".
 */
const KEYWORDS = /[A-ZÀ-ÖØ-Þ][A-ZÀ-ÖØ-Þ'’-]+(?: [A-ZÀ-ÖØ-Þ][A-ZÀ-ÖØ-Þ'’-]+)*/g

const translateCapsKeywords = (text: string, game: typeof tg): string =>
  text.replace(KEYWORDS, (keyword) => {
    const local = game(keyword)
    return local === keyword ? keyword : local.toUpperCase()
  })

/** The text of a run, with its keywords translated. */
export function translatedSpanText({ text, caps, keyword, bold }: RulesSpan, game = tg): string {
  // Translate "Vehicle", which is a keyword, but not "vehicle", which is a plain word.
  if (caps) return (/^[a-z]/.test(text) ? text : game(text)).toUpperCase()
  // Leave ordinary words as they are, such as the "or" between two keywords. Translate only names in capitals.
  if (!keyword && !bold) return translateCapsKeywords(text, game)
  const [, open = '', name = '', close = ''] = /^(\[?)([^[\]]*)(\]?)$/.exec(text) ?? []
  const local = game(name)
  if (local === name) return translateCapsKeywords(text, game)
  return open + (name === name.toUpperCase() ? local.toUpperCase() : local) + close
}

/** A rules text as plain text, for printing. In lines without a translation, only the keywords are translated. */
export const printedRulesText = (text: string): string =>
  tg(text)
    .split('\n')
    .map((line) => (text.includes(line) ? withTranslatedKeywords(line) : line))
    .join('\n')

const withTranslatedKeywords = (line: string): string =>
  translateCapsKeywords(
    line.replace(/\[[^[\]]+\]/g, (keyword) => translatedSpanText({ text: keyword, keyword })),
    tg,
  )
