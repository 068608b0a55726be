import { memoize } from '@/basics/memoize'
import { norm } from '@/basics/names'
import type { Datasheet, StatMod } from '@/w40k/data/records'
import { type KeywordChanges, keywordChangesIn } from '../grants/carriedKeywords'

// Reads how a character changes while attached to a certain kind of unit, from its own datasheet or the squad's.

interface Attached extends KeywordChanges {
  /** Keyword of the unit that the character must be attached to; absent if any unit will do. */
  to?: string
  mod?: StatMod
  abilities: string[]
}

const ATTACHED =
  /\b(?:While (?:this|the equipped) model is attached to|When this model joins) an? (?:([A-Z][A-Z' ]*) )?unit(?: in the Declare Battle Formations step)?, (it [^.]+\.)/g
const MOVE = /\bhas \+(\d+)" Move\b/
const ABILITIES = /\bhas the ([^.,]+) abilit(?:y|ies)\b/

const abilitiesIn = (text: string): string[] => ABILITIES.exec(text)?.[1]?.split(' and ') ?? []

const readCard = memoize((datasheet: Pick<Datasheet, 'abilities'>): Attached[] =>
  datasheet.abilities.flatMap(({ name: source, description }) =>
    [...description.matchAll(ATTACHED)].map(([, to, text = '']) => {
      const step = Number(MOVE.exec(text)?.[1] ?? 0)
      return {
        ...(to && { to }),
        abilities: abilitiesIn(text),
        ...keywordChangesIn(text),
        ...(step && { mod: { source, statDelta: { M: step } } }),
      }
    }),
  ),
)

/** What changes for a character while it is attached to a unit with these keywords. */
export const changesWhileAttached = (
  datasheet: Pick<Datasheet, 'abilities'>,
  keywords: readonly string[],
): Attached[] =>
  readCard(datasheet).filter(({ to }) => keywords.some((keyword) => !to || norm(keyword) === norm(to)))

const JOINS_SQUAD =
  /\bAn? (Leader|[A-Z][A-Z' ]*(?: or [A-Z][A-Z' ]*)*) (?:unit|model) that joins this unit in the Declare Battle Formations step (has [^.]+\.)/

/** The abilities that squads give to a character who joins them. */
const givenBySquads = (
  { keywords }: Pick<Datasheet, 'keywords'>,
  squads: readonly Pick<Datasheet, 'abilities'>[],
): string[] =>
  squads
    .flatMap(({ abilities }) => abilities)
    .flatMap(({ description }) => {
      const [, who = '', text = ''] = JOINS_SQUAD.exec(description) ?? []
      const wanted = who === 'Leader' ? ['character'] : who.split(' or ').map(norm)
      return keywords.some((keyword) => wanted.includes(norm(keyword))) ? abilitiesIn(text) : []
    })

type Card = Pick<Datasheet, 'abilities' | 'keywords'>

/** The abilities that a character has while attached to these units, from its own datasheet or theirs. */
export const abilitiesWhileAttached = (character: Card, units: readonly Card[]): string[] => [
  ...changesWhileAttached(
    character,
    units.flatMap(({ keywords }) => keywords),
  ).flatMap(({ abilities }) => abilities),
  ...givenBySquads(character, units),
]
