/** Older systems, word processors and notes end their lines in ways of their own. */
const LINE_END = /\r\n?|[\v\u0085\u2028\u2029]/g
const INVISIBLE = /[\u200b\u200e\u200f\u2060\ufeff]/g
const HARD_BLANK = /[\u00a0\u202f]/g
/** Signs as the source of a page has them. */
const ENTITY = /&(?:(amp)|(?:apos|#0?39|#x27)|(quot|#34)|nbsp);/gi
const QUOTED = /^[^\S\n]*>(?:[^\S\n]?>)*[^\S\n]?/gm
/** "[12:30, 01/02/2026] Ann: " */
const SENDER = /^([^\S\n]*)\[[^\]\n]*\d:\d\d[^\]\n]*\]\s[^:\n]{1,60}:\s/gm
const CODE_FENCE = /^[^\S\n]*```.*$/gm
/** "*Boyz* (85 pts)"; two stars are Discord's, and mean something in its lists. */
const CHAT_BOLD = /(?<![*\w])\*(?=[^\s*])([^*\n]*[^\s*])\*(?![*\w])/g
/** Text from a PDF has them between its words. */
const WIDE_BLANKS = /(?<=\S)[^\S\n]{2,}(?=\S)/g
const GAP = /\n{4,}/g

/** A pasted list without what chats put around it. Files are left as they are. */
export function unquoted(text: string): string {
  if (/^\s*[{<]/.test(text)) return text
  const plain = text
    // Some systems write "é" as two signs.
    .normalize('NFC')
    .replace(LINE_END, '\n')
    .replace(INVISIBLE, '')
    .replace(ENTITY, (sign, and, quote) => (and ? '&' : quote ? '"' : sign === '&nbsp;' ? ' ' : "'"))
    .replace(HARD_BLANK, ' ')
    .replace(QUOTED, '')
    .replace(SENDER, '$1')
    .replace(CODE_FENCE, '')
    .replace(CHAT_BOLD, '$1')
    .replace(WIDE_BLANKS, ' ')
    .replace(GAP, '\n\n\n')
  const lines = plain.split('\n')
  const margins = lines.flatMap((line) => (line.trim() ? line.length - line.trimStart().length : []))
  const margin = margins.reduce((least, own) => Math.min(least, own), Number.POSITIVE_INFINITY)
  return margin > 0 ? lines.map((line) => line.slice(margin)).join('\n') : plain
}
