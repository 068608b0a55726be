import { tg } from './content'
import { dataLanguage, type Lang } from './tr'

/** The word "and" in each language. */
export const WORDS_FOR_AND: Record<Lang, string> = {
  en: 'and',
  de: 'und',
  fr: 'et',
  es: 'y',
  it: 'e',
  pl: 'i',
}

/** The word "with" in each language. */
export const WORDS_FOR_WITH: Record<Lang, string> = {
  en: 'with',
  de: 'mit',
  fr: 'avec',
  es: 'con',
  it: 'con',
  pl: 'z',
}

/**
 * Translates wargear of several pieces, such as "Bolt pistol and power fist" or "2 lascannon", that has no name of its
 * own in a language: each piece with a known name is translated.
 */
export function translatedGearPieces(
  name: string,
  nameOf: (part: string) => string | null | undefined,
  lang: Lang,
): string | undefined {
  const pieces = name.split(/(,\s+|\s+and\s+)/)
  const names = pieces
    .filter((_, at) => at % 2 === 0)
    .map((piece) => nameOf(piece) ?? severalOf(piece, nameOf))
  if (!names.some(Boolean)) return undefined
  return pieces
    .map((piece, at) => {
      if (at % 2 === 0) return names[at / 2] ?? piece
      return piece.startsWith(',') ? ', ' : ` ${WORDS_FOR_AND[lang]} `
    })
    .join('')
}

function severalOf(piece: string, nameOf: (part: string) => string | null | undefined): string | undefined {
  const [, count, one] = /^(\d+ )(\D.*)$/.exec(piece) ?? []
  const name = one && (nameOf(one) ?? nameOf(one.replace(/s$/i, '')))
  return name ? count + name : undefined
}

/** "Genestealer claws and talons" are a single weapon, which keeps the name from its datasheet. */
const ONE_WEAPON = /\s(?:beak|claws|fangs) and talons$/i

/** Wargear in the language of the game data: "2× Bolt pistol and power fist". */
export function translatedGear(text: string): string {
  const shown = tg(text)
  const lang = dataLanguage()
  if (shown !== text || lang === 'en' || ONE_WEAPON.test(text)) return shown
  const [count = ''] = /^\d+×\s*/.exec(text) ?? []
  const translation = (part: string) => {
    const local = tg(part)
    return local === part ? undefined : local
  }
  const joined = translatedGearPieces(text.slice(count.length), translation, lang)
  return joined === undefined ? text : count + joined
}

/** A unit's gear as one line. Non-breaking spaces keep each number with its weapon. */
export const gearLine = (gear: readonly string[]): string =>
  gear.map((piece) => translatedGear(piece).replace(/^(\d+×) /, '$1\u00a0')).join('\u00a0· ')
