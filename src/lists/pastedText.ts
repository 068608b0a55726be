/** Line ends as written by older systems, word processors and notes apps. */
const LINE_END = /\r\n?|[\v\u0085\u2028\u2029]/g
const INVISIBLE = /[\u200b\u200e\u200f\u2060\ufeff]/g
const HARD_BLANK = /[\u00a0\u202f]/g
/** HTML entities, in text copied from the source of a page. */
const ENTITY = /&(?:(amp)|(?:apos|#0?39|#x27)|(quot|#34)|nbsp);/gi
const QUOTED = /^[^\S\n]*>(?:[^\S\n]?>)*[^\S\n]?/gm
/** Time and sender before a copied chat message: "[12:30, 01/02/2026] Ann: " */
const SENDER = /^([^\S\n]*)\[[^\]\n]*\d:\d\d[^\]\n]*\]\s[^:\n]{1,60}:\s/gm
const CODE_FENCE = /^[^\S\n]*```.*$/gm
/**
 * Bold type in Markdown, as in "**Boyz** (85 pts)" or "**Boyz** - 85 pts". Titles of Discord's lists don't match:
 * "**Green Tide** - Orks"
 */
const BOLD = /\*\*(?=\S)([^*\n]+)\*\*(?! - \D)/g
/** Bold type in chats: "*Boyz* (85 pts)" */
const CHAT_BOLD = /(?<![*\w])\*(?=[^\s*])([^*\n]*[^\s*])\*(?![*\w])/g
/** Wide gaps between words, as in text copied from a PDF. */
const WIDE_BLANKS = /(?<=\S)[^\S\n]{2,}(?=\S)/g
const GAP = /\n{4,}/g
/** A greeting such as "Hi Tom," gets a colon, by which the import recognises that it isn't the list's name. */
const GREETING = /^(\s*\S[^,\n]{0,40}),(?=\s*\n[^\S\n]*\n)/

/** Programs break the lines of an e-mail at a width from `NARROWEST` to `WIDEST`. */
const NARROWEST = 70
const WIDEST = 80
/** Lines aren't joined beyond this length, since the import skips very long ones. */
const LONGEST_LINE = 1000

/** The word "points" in all languages of the app. */
const POINTS = '(?:p(?:k?t|oint)|pun[kt])'
const PRICE = new RegExp(`\\d ?${POINTS}`, 'i')
/** The points of a unit: anything that costs 500 or more may be a whole list. */
const UNIT_PRICE = new RegExp(`(?<![\\d.,])[1-4]?\\d\\d ?${POINTS}`, 'i')
/**
 * Matches a line that ends with its points, as in "Boyz (85 pts)". The next line is only joined to it if it is an
 * addition such as "(big choppa)".
 */
const PRICE_LAST = new RegExp(`\\d ?${POINTS}\\p{L}*[.)\\]]*$`, 'iu')
/** The beginning of an addition to the line above: "(big choppa)", "with a big choppa" */
const ADDS = /^(?:[(&]|(?:and|with|w)\b)/i
/**
 * The beginning of a new line in a list: "• Choppa", "**Boyz**", "## Battleline", "Battle Size: Incursion",
 * "https://…", "5 with Bolt Pistol", "Leading Boyz", "HQ"
 */
const START =
  /^(?:[\s*#]|[^\p{L}\d&]\s|[^:,]{1,30}:(?:[\s/]|$)|\d+[x×]?\s\p{L}|(?:Leading|Supporting|Created with)\s|[^\p{Ll}]+$)/u

/** Whether a line reads like the continuation of the one above. */
function goesOn(line: string, next: string): boolean {
  if (/\([^()]*$/.test(line)) return true
  // A title that was broken in two, with the points on the second line: "Green Tide - Orks - War Horde (2000 points)"
  if (PRICE.test(next)) return !UNIT_PRICE.test(next) && !PRICE.test(line) && /\S [–—-]( |$)/.test(line)
  const isOfUnit = UNIT_PRICE.test(line) || (START.test(line) && line.includes(','))
  return isOfUnit && (/(?:,| and| [–—-])$/.test(line) || !START.test(next))
}

/**
 * Joins lines that an e-mail program has broken because the next word had no room. Lines that players have broken
 * themselves stay.
 */
function unwrapped(text: string): string {
  const lines = text.split('\n')
  // Measure only the list, since the text above it may have longer lines.
  const list = lines.slice(lines.findIndex((line) => PRICE.test(line)))
  const breakable = list.filter((line) => /\S\s+\S/.test(line))
  const width = breakable.reduce((most, { length }) => Math.max(most, length), NARROWEST)
  // Change nothing if the lines are too long to have been wrapped, or if there are no points by which to recognise
  // units.
  if (width > WIDEST || !UNIT_PRICE.test(text)) return text
  const whole: string[] = []
  for (const [at, line] of lines.entries()) {
    const last = whole.at(-1)?.trimEnd()
    const { length } = lines[at - 1] ?? ''
    if (!last || !line || length > WIDEST || last.length > LONGEST_LINE || !goesOn(last, line))
      whole.push(line)
    else if (length + line.search(/\s|$/) < width) return text
    else if (PRICE_LAST.test(last) && !ADDS.test(line)) whole.push(line)
    else whole[whole.length - 1] = `${last} ${line}`
  }
  return whole.join('\n')
}

/** Cleans a pasted list of what chat apps and e-mails have added. The content of files is left as it is. */
export function cleanPastedText(text: string): string {
  if (/^\s*[{<]/.test(text)) return text
  const signs = text
    // Some systems write "é" as two characters.
    .normalize('NFC')
    .replace(LINE_END, '\n')
    .replace(INVISIBLE, '')
    .replace(ENTITY, (sign, and, quote) => (and ? '&' : quote ? '"' : sign === '&nbsp;' ? ' ' : "'"))
    .replace(HARD_BLANK, ' ')
    .replace(QUOTED, '')
  const plain = unwrapped(signs)
    .replace(SENDER, '$1')
    .replace(CODE_FENCE, '')
    .replace(BOLD, '$1')
    .replace(CHAT_BOLD, '$1')
    .replace(WIDE_BLANKS, ' ')
    .replace(GAP, '\n\n\n')
    .replace(GREETING, '$1:')
  const lines = plain.split('\n')
  const margins = lines.flatMap((line) => (line.trim() ? line.length - line.trimStart().length : []))
  const margin = margins.reduce((least, own) => Math.min(least, own), Number.POSITIVE_INFINITY)
  return margin > 0 ? lines.map((line) => line.slice(margin)).join('\n') : plain
}
