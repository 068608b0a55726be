import { norm } from '@/basics/names'
import { remember } from '@/basics/remember'
import type { Datasheet, StatMod } from '@/w40k/data/records'
import { type KeywordChanges, keywordChangesIn } from '../grants/carriedKeywords'

/** What a character's card changes about the character itself while it is attached to one kind of unit. */

interface Attached extends KeywordChanges {
  /** The keyword of the unit. */
  to: string
  mod?: StatMod
}

const ATTACHED = /\bWhile this model is attached to an? ([A-Z][A-Z' ]*) unit, (it [^.]+\.)/
const MOVE = /\bhas \+(\d+)" Move\b/

const readCard = remember((datasheet: Pick<Datasheet, 'abilities'>): Attached[] =>
  datasheet.abilities.flatMap(({ name: source, description }) => {
    const [, to, text = ''] = ATTACHED.exec(description) ?? []
    if (!to) return []
    const step = Number(MOVE.exec(text)?.[1] ?? 0)
    return [{ to, ...keywordChangesIn(text), ...(step && { mod: { source, statDelta: { M: step } } }) }]
  }),
)

/** The changes that hold beside units with these keywords. */
export const attachedChanges = (
  datasheet: Pick<Datasheet, 'abilities'>,
  keywords: readonly string[],
): Attached[] =>
  readCard(datasheet).filter(({ to }) => keywords.some((keyword) => norm(keyword) === norm(to)))
