const isLetter = (char: string | undefined): boolean =>
  char !== undefined && char.toLowerCase() !== char.toUpperCase()

/** Fills the value of a weapon rule into its text, where x stands for it. Several values leave the x. */
export function withValue(text: string, seen: readonly string[]): string {
  const [entry = '', ...others] = seen
  const value = others.length ? null : /(\d+"?)\+?\s*$/.exec(entry)
  if (!value) return text
  // Any letter counts, also an accented one, so no word loses its x.
  for (let at = text.indexOf('x'); at >= 0; at = text.indexOf('x', at + 1)) {
    if (!isLetter(text[at - 1]) && !isLetter(text[at + 1])) {
      return text.slice(0, at) + value[1] + text.slice(at + 1)
    }
  }
  return text
}
