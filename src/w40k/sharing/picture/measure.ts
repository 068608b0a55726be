import type { TextRole, TextStyle } from './scene'

// Measures texts with tables of letter widths, so that a picture has the same layout on every device.

/** How wide letters are for a font size of 1, in the app's semibold face. */
const LETTERS: readonly [letters: string, width: number][] = [
  [" iIjl.,:;'’|!", 0.27],
  ['frt1-–()[]/"“”', 0.42],
  ['mwMW', 0.84],
  ['ABCDEFGHJKLNOPQRSTUVXYZ023456789', 0.65],
  ['abcdeghknopqsuvxyz×+', 0.56],
]
const WIDTHS = new Map(LETTERS.flatMap(([letters, width]) => [...letters].map((letter) => [letter, width])))
/** Accented letters are as wide as capitals at most; other scripts and signs take a square. */
const widthOf = (letter: string): number => WIDTHS.get(letter) ?? (letter < '\u0250' ? 0.65 : 1)

/** Widths of the other faces, relative to the semibold one. All letters of `mono` are equally wide. */
const FACES: Record<Exclude<TextRole, 'mono'>, number> = {
  display: 1.02,
  semibold: 1,
  regular: 0.97,
  stat: 0.84,
}
const MONO = 0.62

export function textW(text: string, { s, f, ls = 0 }: TextStyle): number {
  const spacing = Math.max(0, text.length - 1) * ls
  if (f === 'mono') return text.length * s * MONO + spacing
  let width = 0
  for (const letter of text) width += widthOf(letter)
  return width * s * FACES[f] + spacing
}

/** Breaks a text into lines of at most `limit`. Text that doesn't fit ends in "…". */
export function wrap(text: string, style: TextStyle, limit: number, maxLines = 1): string[] {
  const fits = (line: string) => textW(line, style) <= limit
  const lines: string[] = []
  let line = ''
  for (const word of text.split(' ')) {
    const longer = line ? `${line} ${word}` : word
    if (!line || fits(longer)) {
      line = longer
    } else {
      lines.push(line)
      line = word
    }
  }
  if (line) lines.push(line)
  const cut = (long: string) => {
    const letters = [...long]
    while (letters.length > 1 && !fits(`${letters.join('')}…`)) letters.pop()
    return `${letters.join('')}…`
  }
  const goesOn = (at: number) => at === maxLines - 1 && lines.length > maxLines
  return lines.slice(0, maxLines).map((shown, at) => (fits(shown) && !goesOn(at) ? shown : cut(shown)))
}
