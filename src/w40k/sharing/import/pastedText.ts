import { isBullet, isIndented, isSizeLine, listLines, stripBullet, unitLine } from './listLines'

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
