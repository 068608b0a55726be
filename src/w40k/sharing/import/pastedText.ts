import { isBullet, isIndented, isSizeLine, listLines, stripBullet, unitLine } from './listLines'

/** Older systems, word processors and notes end their lines in ways of their own. */
const LINE_END = /\r\n?|[\v\u0085\u2028\u2029]/g
const INVISIBLE = /[\u200b\u200e\u200f\u2060\ufeff]/g
const HARD_BLANK = /[\u00a0\u202f]/g
const QUOTED = /^[^\S\n]*>(?:[^\S\n]?>)*[^\S\n]?/gm
/** "[12:30, 01/02/2026] Ann: " */
const SENDER = /^([^\S\n]*)\[[^\]\n]*\d:\d\d[^\]\n]*\]\s[^:\n]{1,60}:\s/gm
const CODE_FENCE = /^[^\S\n]*```.*$/gm
const GAP = /\n{4,}/g

/** A pasted list without what chats put around it. Files are left as they are. */
export function unquoted(text: string): string {
  if (/^\s*[{<]/.test(text)) return text
  const plain = text
    .replace(LINE_END, '\n')
    .replace(INVISIBLE, '')
    .replace(HARD_BLANK, ' ')
    .replace(QUOTED, '')
    .replace(SENDER, '$1')
    .replace(CODE_FENCE, '')
    .replace(GAP, '\n\n\n')
  const lines = plain.split('\n')
  const margins = lines.flatMap((line) => (line.trim() ? line.length - line.trimStart().length : []))
  const margin = margins.reduce((least, own) => Math.min(least, own), Number.POSITIVE_INFINITY)
  return margin > 0 ? lines.map((line) => line.slice(margin)).join('\n') : plain
}

/** Tools underline their headings. */
const UNDERLINE = /^\s*([=_~-])\1{2,}\s*$/
/** A tool's own last line, which no title with points is. */
const MADE_WITH = /^\s*created with\s[^()[\]]*$/i
/** Over what is wrong with the list, in the languages of the official app. */
const FAULTS = /^\s*(?:errors|erreurs|fehler|errores|errori)\s*:?\s*$/i

/** Without what tells nothing of the army. */
function contentLines(lines: readonly string[]): string[] {
  let amongFaults = false
  return lines.filter((line, at) => {
    if (FAULTS.test(line)) amongFaults = isBullet(lines[at + 1] ?? '')
    else if (amongFaults) amongFaults = isBullet(line) || (isIndented(line) && line.trim() !== '')
    else return !UNDERLINE.test(line) && !MADE_WITH.test(line)
    return !amongFaults && !FAULTS.test(line)
  })
}

const isUnit = (line: string): boolean => !isSizeLine(line) && unitLine(stripBullet(line)) !== undefined

/** A tool's list as players write it by hand: names in bold type, the units themselves as bullets. */
export function plainLines(text: string): string {
  const lines = contentLines(listLines(text.replace(/\*\*|__/g, '')))
  const units = lines.filter((line) => line && !isIndented(line) && isUnit(line))
  const title = lines.find((line) => line.trim())
  if (units.some((line) => line !== title && !isBullet(line))) return lines.join('\n')
  const plain = (line: string) => (line !== title && units.includes(line) ? stripBullet(line) : line)
  return lines.map(plain).join('\n')
}
