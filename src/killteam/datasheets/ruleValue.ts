const isLetter = (char: string | undefined): boolean =>
  char !== undefined && char.toLowerCase() !== char.toUpperCase()

/** Replaces the x in the text of a weapon rule with the rule's value. With several values, the x stays. */
export function withValue(text: string, seen: readonly string[]): string {
  const [entry = '', ...others] = seen
  const value = others.length ? null : /(\d+"?)\+?\s*$/.exec(entry)
  if (!value) return text
  // Find an x that isn't part of a word.
  for (let at = text.indexOf('x'); at >= 0; at = text.indexOf('x', at + 1)) {
    if (!isLetter(text[at - 1]) && !isLetter(text[at + 1])) {
      return text.slice(0, at) + value[1] + text.slice(at + 1)
    }
  }
  return text
}
