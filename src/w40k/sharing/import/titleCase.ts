/*
 * Splits a name at its spaces, recases the words one by one and joins them with their spacing
 * intact, trimmed at the ends.
 */
import { isLetter } from '@/i18n/naming'

const SMALL_WORDS = new Set(
  'a an and as at but by for from if in into nor of off on onto or over per so the to up upon v via vs with yet'.split(
    ' ',
  ),
)

const lettersIn = (text: string): string[] => [...text].filter(isLetter)
const isUpper = (letter: string): boolean => isLetter(letter) && letter === letter.toUpperCase()
const isSmall = (word: string): boolean => SMALL_WORDS.has(lettersIn(word).join(''))

/** Whether a word has deliberate capitals: "HQ", "McDonald", "eBay". */
function hasInnerCapitals(word: string): boolean {
  const chars = [...word]
  const capitals = chars.filter(isUpper).length
  return capitals > 1 || chars.some((char, at) => isUpper(char) && at > 0 && isLetter(chars[at - 1]!))
}

function capitalised(part: string): string {
  const chars = [...part]
  const first = chars.findIndex(isLetter)
  // Letters behind a digit stay small: "3rd" doesn't become "3Rd".
  if (first < 0 || /\d$/.test(chars.slice(0, first).join(''))) return part
  chars[first] = chars[first]!.toUpperCase()
  return chars.join('')
}

/** A list's name in title case, even if it was typed in capitals. */
export function titleCaseName(text: string | undefined): string {
  const pieces = (text ?? '').split(/(\s+)/)
  const words = pieces.flatMap((piece, at) => (lettersIn(piece).length ? [at] : []))
  const letters = lettersIn(text ?? '')
  // A single word in capitals, such as "HQ", may be meant that way and is kept.
  const shouting = words.length > 1 && letters.length > 1 && letters.every(isUpper)

  const cased = pieces.map((piece, at) => {
    if (!words.includes(at) || (!shouting && hasInnerCapitals(piece))) return piece
    const word = piece.toLowerCase()
    // Words and spaces alternate in `pieces`, so the previous word is two places back. In "War:
    // the End", "the" is capitalised.
    const afterBreak = /[:;—–-]$/.test(pieces[at - 2] ?? '')
    if (at !== words[0] && at !== words.at(-1) && !afterBreak && isSmall(word)) return word
    let begun = false
    const parts = word.split(/([-/])/).map((part) => {
      const later = begun
      // Separators and empty parts don't count as a beginning, so "by-the-book" becomes
      // "By-the-Book".
      begun ||= part !== '' && !/^[-/]$/.test(part)
      return later && isSmall(part) ? part : capitalised(part)
    })
    return parts.join('')
  })
  return cased.join('').trim()
}
