// Reads and writes the cells of a spreadsheet as CSV.

/** Characters 0x80 to 0x9F of Windows-1252. Those above are the same as in Unicode. */
const WESTERN = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'

/** Decodes a saved file. Spreadsheet programs on Windows may still write Windows-1252 or UTF-16. */
export function decodeFileText(bytes: Uint8Array): string {
  const [first, second] = bytes
  if (first === 0xff && second === 0xfe)
    return Array.from({ length: (bytes.length >> 1) - 1 }, (_, at) =>
      String.fromCharCode(bytes[2 * at + 2]! + 256 * bytes[2 * at + 3]!),
    ).join('')
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return Array.from(bytes, (byte) => WESTERN[byte - 0x80] ?? String.fromCharCode(byte)).join('')
  }
}

/** Adds a byte order mark, without which Excel would read the file as Windows-1252. */
export const withByteOrderMark = (text: string): string => `\uFEFF${text}`

/** The character between cells: a tab in copied cells, a semicolon in files from countries with a decimal comma. */
function separatorOf(text: string): string {
  const rows = text.trimStart().split(/[\n\r]+/, 10)
  const plain = rows.map((row) => row.replace(/"[^"]*"/g, ''))
  // Skip title rows: with a single cell, they can't show which separator is used.
  const parted = plain.find((row) => /([,\t;]).*\1/.test(row)) ?? plain[0]!
  const count = (sign: string) => parted.split(sign).length
  return [',', '\t', ';'].reduce((most, sign) => (count(sign) > count(most) ? sign : most))
}

/** Rows of cells, without the blank rows. */
export function parseCsv(text: string): string[][] {
  const rows: string[][] = []
  let row: string[] = []
  let cell = ''
  let quoted = false
  // Each round of the loop reads up to the next quote mark, separator or line break.
  const separator = separatorOf(text)
  const SIGNS = new RegExp(`["\\n\\r${separator}]`, 'g')
  let at = text.startsWith('\uFEFF') ? 1 : 0
  const endCell = () => {
    row.push(cell)
    cell = ''
  }
  /**
   * Whether a quote mark begins a quoted text. Within a cell it may mean inches, if no other quote mark follows in the
   * row. Alone in a copied cell, it means "ditto".
   */
  const opensQuotes = () => {
    const end = text.indexOf('"', at)
    if (end < 0) return false
    if (separator === '\t') return !cell.trim() && !/[\t\n\r]/.test(text[at]!)
    return !/[\n\r]/.test(text.slice(at, end)) || !cell.trim()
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
      } else if (quoted || opensQuotes()) quoted = !quoted
      else cell += sign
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
