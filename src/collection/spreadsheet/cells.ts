/** Cells of a spreadsheet as a text: written parted by commas, in quotes where they hold more than plain text. */

/** What stands from 0x80 to 0x9F in the Western letters of Windows; those above are numbered as everywhere. */
const WESTERN = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'

/** The text of a saved file. Spreadsheet programs on Windows may still write a byte for each letter. */
export function fileText(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return Array.from(bytes, (byte) => WESTERN[byte - 0x80] ?? String.fromCharCode(byte)).join('')
  }
}

/** What a file of these cells holds. Excel reads the letters as those of Windows unless a mark says otherwise. */
export const sheetFile = (text: string): string => `\uFEFF${text}`

/** Copied cells are parted by tabs, and where numbers have a decimal comma, programs save semicolons. */
function separatorOf(text: string): string {
  const [first = ''] = text.trimStart().split(/[\n\r]/, 1)
  const plain = first.replace(/"[^"]*"/g, '')
  const count = (sign: string) => plain.split(sign).length
  return [',', '\t', ';'].reduce((most, sign) => (count(sign) > count(most) ? sign : most))
}

/** Cells in rows; a row of blank cells is none. */
export function parseCsv(text: string): string[][] {
  const rows: string[][] = []
  let row: string[] = []
  let cell = ''
  let quoted = false
  // Each round reads up to the next sign that means something.
  const separator = separatorOf(text)
  const SIGNS = new RegExp(`["\\n\\r${separator}]`, 'g')
  let at = text.startsWith('\uFEFF') ? 1 : 0
  const endCell = () => {
    row.push(cell)
    cell = ''
  }
  const endRow = () => {
    endCell()
    if (row.some((part) => part.trim())) rows.push(row)
    row = []
  }
  while (at < text.length) {
    SIGNS.lastIndex = at
    const next = quoted ? text.indexOf('"', at) : (SIGNS.exec(text)?.index ?? -1)
    cell += text.slice(at, next < 0 ? undefined : next)
    if (next < 0) break
    at = next + 1
    const sign = text[next]
    if (sign === '"') {
      if (quoted && text[at] === '"') {
        cell += '"'
        at += 1
      } else quoted = !quoted
    } else if (sign === separator) endCell()
    else {
      if (sign === '\r' && text[at] === '\n') at += 1
      endRow()
    }
  }
  if (cell || row.length) endRow()
  return rows
}

const cellText = (cell: string): string => (/["\n\r,]/.test(cell) ? `"${cell.replace(/"/g, '""')}"` : cell)

export const csvText = (rows: readonly (readonly (string | number)[])[]): string =>
  rows.map((row) => row.map((cell) => cellText(String(cell))).join()).join('\n')
