import { distinctBy } from '@/basics/grouping'

// Reads the options that a rules text lists. It is parsed in three ways, and the result with the most options is used.

export interface RuleOption {
  name: string
  text: string
  /** The dice needed to take the option, as printed: "double 4+ or triple 1+". */
  cost?: string
}

const paragraphsOf = (text: string): string[] => text.split(/\n\s*\n/).map((paragraph) => paragraph.trim())

const SMALL_WORDS = new Set(['of', 'the', 'and', 'or', 'a', 'an', 'to', 'in', 'from', 'for'])

const titleCase = (text: string): string =>
  text
    .trim()
    .toLowerCase()
    .split(/\s+/)
    .map((word, at) =>
      at > 0 && SMALL_WORDS.has(word) ? word : word.charAt(0).toUpperCase() + word.slice(1),
    )
    .join(' ')

/** Converts a name such as "IDOL OF BLESSED BLOOD (Aura)" to title case. */
function optionName(text: string): string {
  const [, name, note] = /^([^(]+)\(([^)]+)\)$/.exec(text.trim()) ?? []
  return name && note ? `${titleCase(name)} (${titleCase(note)})` : titleCase(text)
}

// ---- Numbered options: "1. WAR CRY (Aura) - …" ----

const IN_CAPITALS = /^(\d+\.\s*)?([A-Z][A-Z0-9'’!, -]{2,}?)\s*(?:\(([^)]*)\)\s*)?[—–:-]\s+([\s\S]*)$/
const PART_OF_NAME = /^(?:aura|psychic)$/i

const parseChoiceOptions = (text: string, numberedOnly = false): RuleOption[] =>
  paragraphsOf(text).flatMap((paragraph) => {
    const [, number, name, note, body] = IN_CAPITALS.exec(paragraph) ?? []
    if (name === undefined || body === undefined || (numberedOnly && !number)) return []
    const known = note?.trim() ?? ''
    if (PART_OF_NAME.test(known))
      return { name: `${titleCase(name)} (${titleCase(known)})`, text: body.trim() }
    return { name: titleCase(name), text: body.trim(), ...(known && { cost: known }) }
  })

// ---- Names on a line of their own, and names before a colon ----

const READS_AS_PROSE =
  /["”]|\b\d*D\d\b|\b(?:may|can|must|is|are|was|were|has|have|gains|suffers|scores|becomes)\b/
const ASKS = /\b(?:pick|choose|select|below|following|until|whole battle|battle round)\b/i

const isOptionName = (text: string): boolean =>
  text.length >= 3 &&
  text.length <= 48 &&
  /^[A-Z0-9[]/.test(text) &&
  !/[.?]$/.test(text) &&
  !ASKS.test(text) &&
  !READS_AS_PROSE.test(text)

const headingOf = (paragraph = ''): string => paragraph.split('\n', 1)[0]!.trim().replace(/:$/, '').trim()

const bodyOf = (paragraph: string): string =>
  paragraph
    .split('\n')
    .slice(1)
    .map((line) => line.trim())
    .join('\n')
    .trim()

function parseHeadingOptions(text: string): RuleOption[] {
  const paragraphs = paragraphsOf(text).filter(Boolean)
  const options: RuleOption[] = []
  for (let at = 0; at < paragraphs.length; at++) {
    const heading = headingOf(paragraphs[at])
    if (!isOptionName(heading)) continue
    let body = bodyOf(paragraphs[at]!)
    const next = paragraphs[at + 1]
    if (!body && next && !isOptionName(headingOf(next))) {
      body = next
      at++
    }
    if (body) options.push({ name: optionName(heading), text: body })
  }
  return options
}

const LABEL = String.raw`[A-Z][^.:\n]{2,47}`
const LABEL_IN_PROSE = new RegExp(String.raw`([.!])\s+(?=${LABEL}:\s)`, 'g')
const LABELLED_LINE = new RegExp(String.raw`^(?:[-•]\s*)?(${LABEL}):\s+(\S.*)$`)

const parseLabelOptions = (text: string): RuleOption[] =>
  text
    .replace(/\r/g, '')
    .replace(LABEL_IN_PROSE, '$1\n')
    .split('\n')
    .flatMap((line) => {
      const [, label = '', body = ''] = LABELLED_LINE.exec(line.trim()) ?? []
      return isOptionName(label.trim()) ? { name: optionName(label), text: body.trim() } : []
    })

/** The options of whichever parser finds the most. A single option doesn't count as a list. */
export function parseOptionList(text: string, numberedOnly = false): RuleOption[] {
  if (numberedOnly) {
    const numbered = parseChoiceOptions(text, true)
    return numbered.length > 1 ? numbered : []
  }
  const readings = [parseChoiceOptions(text), parseHeadingOptions(text), parseLabelOptions(text)].map(
    (reading) => distinctBy(reading, ({ name }) => name),
  )
  return readings.reduce<RuleOption[]>(
    (best, reading) => (reading.length > Math.max(1, best.length) ? reading : best),
    [],
  )
}
