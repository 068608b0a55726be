import { norm } from '@/basics/names'
import { remember } from '@/basics/remember'
import type { Datasheet, StatMod } from '@/w40k/data/records'
import { type KeywordChanges, keywordChangesIn } from '../grants/carriedKeywords'

/** What a character's card changes about the character itself while it is attached to one kind of unit. */

interface Attached extends KeywordChanges {
  /** The keyword of the unit. */
  to: string
  mod?: StatMod
  abilities: string[]
}

const ATTACHED =
  /\b(?:While this model is attached to|When this model joins) an? ([A-Z][A-Z' ]*) unit(?: in the Declare Battle Formations step)?, (it [^.]+\.)/
const MOVE = /\bhas \+(\d+)" Move\b/
const ABILITIES = /\bhas the ([^.,]+) abilit(?:y|ies)\b/

const readCard = remember((datasheet: Pick<Datasheet, 'abilities'>): Attached[] =>
  datasheet.abilities.flatMap(({ name: source, description }) => {
    const [, to, text = ''] = ATTACHED.exec(description) ?? []
    if (!to) return []
    const step = Number(MOVE.exec(text)?.[1] ?? 0)
    const abilities = ABILITIES.exec(text)?.[1]?.split(' and ') ?? []
    return [
      { to, abilities, ...keywordChangesIn(text), ...(step && { mod: { source, statDelta: { M: step } } }) },
    ]
  }),
)

/** The changes that hold beside units with these keywords. */
export const attachedChanges = (
  datasheet: Pick<Datasheet, 'abilities'>,
  keywords: readonly string[],
): Attached[] =>
  readCard(datasheet).filter(({ to }) => keywords.some((keyword) => norm(keyword) === norm(to)))
