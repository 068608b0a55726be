/** Splits at commas and line breaks outside parentheses. */
function cutOutsideParentheses(text: string): string[] {
  const pieces: string[] = ['']
  let depth = 0
  for (const char of text) {
    if (char === '(') depth++
    if (char === ')') depth = Math.max(0, depth - 1)
    if (depth === 0 && (char === ',' || char === '\n')) pieces.push('')
    else pieces[pieces.length - 1] += char
  }
  return pieces
}

const tidied = (entry: string): string => entry.trim().replace(/\.$/, '').replace(/\*+$/, '').trim()

/** The units that a Leader ability lists, as bullets or after a colon. */
export function parseLeaderText(text: string): string[] {
  const plain = text.replace(/\^\^|\*\*|\r/g, '')
  const bullets = plain.split('\n').flatMap((line) => /^\s*[-•■]\s*(.*)$/.exec(line)?.[1] ?? [])
  if (bullets.length) return bullets.map(tidied).filter(Boolean)
  return cutOutsideParentheses(plain.slice(plain.indexOf(':') + 1))
    .map((piece) => tidied(piece.trim().replace(/^and\s+/i, '')))
    .filter(Boolean)
}
