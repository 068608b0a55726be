import {
  isBullet,
  isHeading,
  isIndented,
  isSizeLine,
  isTotalLine,
  listLines,
  SMALLEST_LIST_POINTS,
  stripBullet,
  unitLine,
} from './listLines'

/** Matches the underlining of a heading or of a table's first row: "-----". */
const UNDERLINE = /^\s*[=_~─—:-][\s=_~─—:-]{2,}$/
/** Matches the first row of a table: "Unit | Models | Points". */
const COLUMNS =
  /^\W*(?:(?:army|faction|unit|name|role|models?|size|qty|quantity|count|points|pts|cost)\b\W*){2,}$/i
/** Matches New Recruit's header with an added bullet: "- + DETACHMENT: War Horde". */
const NEW_RECRUIT_HEAD = /^[•*-]\s+\+\s/
/**
 * Matches the line "Created with …" that other apps add at the end. With brackets, it may be a list's title: "Created
 * with rage (2000 points)".
 */
const MADE_WITH = /^\s*created with\s[^()[\]]*$/i
/** The heading above the errors in a list, in the languages of the official app. */
const FAULTS = /^\s*(?:errors|erreurs|fehler|errores|errori)\s*:?\s*$/i

/** Drops the lines that say nothing about the army. */
function contentLines(lines: readonly string[]): string[] {
  let amongFaults = false
  return lines.filter((line, at) => {
    if (FAULTS.test(line)) amongFaults = isBullet(lines[at + 1] ?? '')
    else if (amongFaults) amongFaults = isBullet(line) || (isIndented(line) && line.trim() !== '')
    else return !UNDERLINE.test(line) && !COLUMNS.test(line) && !MADE_WITH.test(line) && !isTotalLine(line)
    return !amongFaults && !FAULTS.test(line)
  })
}

/**
 * Splits a line that has several units, each with its points: "Captain 95, 10 Boyz 85", "Captain 95 + 10 Boyz 85".
 * Other lines with commas, such as a title, stay whole.
 */
function unitsOf(line: string): string[] {
  const pieces = isIndented(line) ? [] : line.split(/[,;]\s+|\s\+\s/)
  const isPriced = (piece: string) => {
    const { points = 0 } = unitLine(piece) ?? {}
    return points > 20 && (points < SMALLEST_LIST_POINTS || !/\s-\s/.test(piece))
  }
  const bullet = line.slice(0, line.indexOf(stripBullet(line)))
  return pieces.length > 1 && pieces.every(isPriced)
    ? pieces.map((piece, at) => (at ? bullet + piece : piece))
    : [line]
}

/** Whether the line is a heading with the points of its units: "Battleline (485 pts)". */
const isHeadingWithSum = (line: string): boolean => isHeading(unitLine(line)?.name ?? line)

const isUnit = (line: string): boolean =>
  !isSizeLine(line) && unitLine(stripBullet(line)) !== undefined && !isHeadingWithSum(line)

/**
 * Writes points in full: "Necrons 2k" becomes "Necrons 2000 points", and "85p" becomes "85 pts". Leaves the list's name
 * in "2k (1995 points)" as it is.
 */
export const withPointsInFull = (text: string): string =>
  text.replace(/(?<=\S\s)([1-3])k\b(?!.*\d)/gi, '$1000 points').replace(/(?<=\b\d{2,4}\s?)p\b/gi, 'pts')

/** Drops punctuation after the number: "Boyz x20.", "Carnifexes (2)," */
const withoutStop = (line: string): string => line.replace(/[.,;]+\s*$/, '')

/**
 * Simplifies a list that was typed or edited by hand, in which names may be in bold type and the units themselves have
 * bullets.
 */
export function plainLines(text: string): string {
  const plainText = withPointsInFull(text)
    .replace(/\*\*|__/g, '')
    // Adds the missing space in "w/Boyz". If "w/Boyz" has a line of its own, this also joins it to the line above.
    .replace(/\sw\/(?=\S)/gi, ' w/ ')
    // Adds the missing space in "2xlascannon".
    .replace(/\b\d+x(?=\p{L})/giu, '$& ')
    // Puts the number of units or models in a table's row in brackets: "Trukk | 2 | 120" becomes "Trukk (2) | 120".
    .replace(/[|\t](?<=\p{L} *.) *([1-9]|1\d|2[0-2]) *(?=[|\t]|$)/gmu, ' ($1) ')
    .replace(/^\|(.+)\|$/gm, (_, row) => row.replaceAll('|', ' ').trim())
  const lines = contentLines(listLines(plainText).map(withoutStop)).flatMap(unitsOf)
  const units = lines.filter((line) => line && !isIndented(line) && isUnit(line))
  const title = lines.find((line) => line.trim())
  const isPlainUnit = (line: string) =>
    !isBullet(line) && (unitLine(line)?.points ?? 0) < SMALLEST_LIST_POINTS
  if (units.some((line) => line !== title && isPlainUnit(line))) return lines.join('\n')
  const isHead = (line: string) => isSizeLine(line) || NEW_RECRUIT_HEAD.test(line)
  const plain = (line: string) => (units.includes(line) || isHead(line) ? stripBullet(line) : line)
  return lines.map(plain).join('\n')
}
