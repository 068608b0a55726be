import { formatRulesText, type Paragraph, paragraphText } from './rulesFormat'
import type { TurnKind } from './turns'

export interface RulesSection {
  head: Paragraph
  body: Paragraph[]
}

export interface SectionedText {
  lead: Paragraph[]
  sections: RulesSection[]
  /** Paragraphs at the end that are about the whole rule, not just its last section. */
  coda: Paragraph[]
}

const isHeading = (paragraph: Paragraph) => paragraph.length === 1 && Boolean(paragraph[0]?.heading)

function splitSections(paragraphs: readonly Paragraph[]): SectionedText {
  if (paragraphs.filter(isHeading).length < 2) return { lead: [...paragraphs], sections: [], coda: [] }
  const lead: Paragraph[] = []
  const sections: RulesSection[] = []
  for (const paragraph of paragraphs) {
    if (isHeading(paragraph)) sections.push({ head: paragraph, body: [] })
    else (sections.at(-1)?.body ?? lead).push(paragraph)
  }
  return { lead, sections, coda: [] }
}

const opener = (paragraph: Paragraph): string | undefined =>
  /^(?:restrictions|unless otherwise stated|except where a rule says otherwise)\b/i
    .exec(paragraphText(paragraph).trim())?.[0]
    .toLowerCase()

/** Number of paragraphs at the end of the last section that are about the whole rule. */
function ruleWideTail(sections: readonly RulesSection[]): number {
  const body = sections.at(-1)?.body ?? []
  const used = new Set(sections.slice(0, -1).flatMap((section) => section.body.map(opener)))
  const start = body.findIndex((paragraph, at) => {
    const words = at > 0 ? opener(paragraph) : undefined
    return words !== undefined && !used.has(words)
  })
  return start < 0 ? 0 : body.length - start
}

/**
 * Splits a rule into its sections and the closing paragraphs that are about the whole rule (`coda`). For a translation,
 * the English `source` shows where those paragraphs begin.
 */
export function rulesSections(paragraphs: readonly Paragraph[], source?: string): SectionedText {
  const split = splitSections(paragraphs)
  const { lead, sections } = split
  const last = sections.at(-1)
  if (!last) return split
  const original = source === undefined ? sections : splitSections(formatRulesText(source)).sections
  const alike = original.length === sections.length && original.at(-1)?.body.length === last.body.length
  const end = last.body.length - (alike ? ruleWideTail(original) : 0)
  return {
    lead,
    sections: [...sections.slice(0, -1), { ...last, body: last.body.slice(0, end) }],
    coda: last.body.slice(end),
  }
}

const PHASE = /\b(?:command|movement|shooting|charge|fight) phase\b/i
const AT_ITS_EDGE = '^(?:(?:at )?the (?:start|end) of )?'
const YOURS = new RegExp(`${AT_ITS_EDGE}your\\b`, 'i')
const ANYONES = new RegExp(`${AT_ITS_EDGE}(?:the|any|each|either)\\b`, 'i')

function turnOfOpening(text: string): TurnKind | undefined {
  const opening = /^[^,.]*/.exec(text.trim())?.[0] ?? ''
  if (!PHASE.test(opening)) return undefined
  if (/\bopponent['’]s\b/i.test(opening)) return 'opponent'
  if (YOURS.test(opening)) return 'your'
  return ANYONES.test(opening) ? 'either' : undefined
}

/** The turn in which each section of the untranslated text applies. */
export const sectionTurns = (text: string): (TurnKind | undefined)[] =>
  rulesSections(formatRulesText(text)).sections.map(({ body: [first] }) =>
    first ? turnOfOpening(paragraphText(first)) : undefined,
  )
