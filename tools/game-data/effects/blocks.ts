// Splits a rules text into sections: its own lines, and the options from which a player chooses.

export interface TextBlock {
  text: string
  /** Name of the section or option. */
  name?: string
  option?: true
  /** The player can combine this option with others. */
  free?: true
}

const CHOOSING =
  /\b(?:choose|pick|select)\b[^.]*\b(?:following|below|these)\b|\bone of (?:the following|these)\b|\b(?:choose|pick) (?:one|either)\b[^.]*[.:]$/i
const NAMED = /^(?:\d\.? )?([A-Z\d][^:.[\]]{0,60}?)(?: \([^)]*\))?(?:: | - )(.+)$/
const HEADING = /^[A-ZÀ-Ý\d][A-ZÀ-Ý\d' !,.:-]{3,}(?:\([^)]*\))?$/

const titled = (heading: string): string =>
  /[a-z]/.test(heading)
    ? heading
    : heading.toLowerCase().replace(/(^|[\s-])([a-zà-ý])/g, (all) => all.toUpperCase())

export function textBlocksOf(text: string): TextBlock[] {
  const blocks: TextBlock[] = []
  let choosing: boolean | 'items' = false
  /** Whether more than one of the options that follow can apply. */
  let together = false
  let heading: string | undefined
  /** A condition such as "While a unit is riled up:", which applies to each list item that follows. */
  let leadIn = ''
  const lines = text.replace(/[‘’]/g, "'").replace(/[“”]/g, '"').split('\n')
  for (const raw of lines) {
    const bullet = /^\s*•/.test(raw)
    const line = raw.replace(/^[•\s]+/, '').trim()
    if (!line) continue
    if (HEADING.test(line) && !/\.$/.test(line)) {
      heading = titled(line.replace(/ ?\([^)]*\)$/, ''))
      continue
    }
    if (!bullet) leadIn = ''
    else if (leadIn) {
      blocks.push({
        text: `${leadIn}, ${line.replace(/^[A-Z](?=[a-z' ])/, (letter) => letter.toLowerCase())}`,
      })
      continue
    }
    const [, name, rest] = NAMED.exec(line) ?? []
    const label = name ? titled(name) : heading
    const rolled = name !== undefined && /^\d/.test(name)
    const shouted = name !== undefined && /^[^a-z]{4,}$/.test(name)
    const option =
      rolled ||
      (choosing === 'items' ? bullet : choosing && (bullet || name !== undefined || heading !== undefined))
    if (option)
      blocks.push({
        text: rest ?? line,
        name: label ?? shortName(line),
        option: true,
        ...(together && { free: true }),
      })
    else if (heading || shouted) blocks.push({ text: rest ?? line, name: label!, option: true, free: true })
    else blocks.push({ text: rest ?? line, ...(name && { name: label }) })
    // Keep looking for the options: a line about something else may come before them.
    const isDue: boolean = choosing === true && !blocks.some((block) => block.option)
    if (!option && !heading) choosing = isDue || CHOOSING.test(line)
    if (!option) together = /\beach on top of\b|\btwo of the following\b|\broll one or two D6\b/.test(line)
    const last = line.split(/(?<=\.)\s+/).at(-1)!
    if (!choosing && /^(?:While|If|When|Until|In) [^.]*:$/.test(last)) leadIn = last.slice(0, -1)
    else if (!option && !choosing && /:$/.test(last)) choosing = 'items'
  }
  return blocks
}

const shortName = (line: string): string =>
  line.length <= 40 ? line.replace(/\.$/, '') : `${line.slice(0, 40).replace(/\s+\S*$/, '')} …`
