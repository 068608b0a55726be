/**
 * Characters that belong to the one before them: the second half of a surrogate pair, joiners, variation selectors,
 * accents, tags, skin tones.
 */
const CONTINUES =
  /^(?:[\uDC00-\uDFFF]|\u200D|\uFE0E|\uFE0F|\u20E3|[\u0300-\u036F]|\uDB40|\uD83C[\uDFFB-\uDFFF])/
const FLAG_LETTER = /^\uD83C[\uDDE6-\uDDFF]/
const FLAG_LETTERS_BEFORE = /(?:\uD83C[\uDDE6-\uDDFF])+$/

function splitsCharacter(text: string, at: number): boolean {
  const next = text.slice(at, at + 2)
  if (CONTINUES.test(next) || text[at - 1] === '\u200D') return true
  if (!FLAG_LETTER.test(next)) return false
  const letters = (FLAG_LETTERS_BEFORE.exec(text.slice(0, at))?.[0].length ?? 0) / 2
  return letters % 2 === 1
}

/** At most the first `max` code units of the text, never cut inside an emoji or an accented letter. */
export function cutText(text: string, max: number): string {
  let end = Math.min(max, text.length)
  while (end > 0 && end < text.length && splitsCharacter(text, end)) end--
  return text.slice(0, end)
}
