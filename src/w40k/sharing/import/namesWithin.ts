const WORD = /[\p{L}\p{N}]+/gu

/** The form in which names of any language are compared: their words in lower case. */
export const wordsKey = (text: string): string =>
  (text.normalize('NFC').toLowerCase().match(WORD) ?? []).join(' ')

/** The number of words in the longest name in the game. */
const MOST_WORDS = 12

/**
 * Finds names anywhere in a text, the longest first: "Orks War Horde", "10 Boyz (Warlord)". `find` is given the keys of
 * consecutive words.
 */
export function namesWithin<T>(
  text: string,
  find: (key: string) => T | undefined,
): { start: number; end: number; found: T }[] {
  const words = [...text.matchAll(WORD)]
  const keys = words.map(([word]) => word.toLowerCase())
  const names: { start: number; end: number; found: T }[] = []
  for (let at = 0; at < words.length; at++) {
    for (let after = Math.min(at + MOST_WORDS, words.length); after > at; after--) {
      const found = find(keys.slice(at, after).join(' '))
      if (found === undefined) continue
      const last = words[after - 1]!
      names.push({ start: words[at]!.index, end: last.index + last[0].length, found })
      at = after - 1
      break
    }
  }
  return names
}
