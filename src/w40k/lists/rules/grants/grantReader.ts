import { memoizeText } from '@/basics/memoize'
import { norm } from '@/basics/names'
import { effectClauses, foldLead, type NormalisedSentence } from './grantClauses'
import type { GrantingAbility, GrantingCharacter, LeaderGrantBase } from './grantRecords'

/** Whether the datasheet can lead a unit. Its rules about "this unit" then apply to the whole attached unit. */
function confersAsUnit(datasheet: GrantingCharacter | null | undefined): boolean {
  if (!datasheet?.keywords?.some((keyword) => norm(keyword) === 'character')) return false
  return (
    Boolean(datasheet.attachTo?.length) ||
    Boolean(datasheet.abilities?.some(({ name }) => ['leader', 'support'].includes(norm(name))))
  )
}

const PREAMBLE =
  /\b(?:until the end of|until the start of|each time|at the start of|at the end of|whenever|if(?=\s)|provided|once per|roll (?:one|a) d6|psychic roll)\b/i

function textBefore(description: string, sentence: string): string {
  const at = description.indexOf(sentence)
  return at > 0 ? description.slice(0, at) : ''
}

/** Whether the ability's text before the sentence may put a condition on it. */
const conditionalPreamble = (description: string, sentence: string): boolean =>
  PREAMBLE.test(textBefore(description, sentence))

const codexConditional = (description: string, sentence: string): boolean =>
  conditionalPreamble(description, sentence) || /\bwhile\b/i.test(textBefore(description, sentence))

export interface GrantClause extends NormalisedSentence {
  /**
   * Whether words such as "if" or "each time" come before the sentence and may put a condition on it. The field
   * `conditional` counts "while" too.
   */
  preamble: boolean
  conditional: boolean
  description: string
}

const collapse = (text: string) => text.replace(/\s+/g, ' ').trim()

/**
 * Splits an ability's text into clauses with one effect each. Cached, because saves, keywords and other effects are
 * read separately.
 */
const clausesOf = memoizeText((description): GrantClause[] => {
  const sentences = description.replace(/\.\s+/g, '.\u0001').split('\u0001')
  return sentences
    .map((sentence) => sentence.trim())
    .flatMap((sentence) => {
      const folded = foldLead(collapse(sentence))
      const gates = {
        preamble: conditionalPreamble(description, sentence),
        conditional: codexConditional(description, sentence),
        description,
      }
      return effectClauses(folded.text).map((text) => ({ ...folded, ...gates, text: collapse(text) }))
    })
})

/** A grant as found in a clause, before its source is added. */
export type FoundGrant<G extends LeaderGrantBase> = Omit<G, 'source' | 'from'>

export interface GrantReaderOptions<G extends LeaderGrantBase> {
  /** Finds the grants in one clause of an ability. With `unitRules`, also reads rules about "this unit". */
  read: (clause: GrantClause, unitRules: boolean, ability: GrantingAbility) => FoundGrant<G>[]
  skipsEnhancements?: boolean
  /** Names of abilities whose rules about "this unit" are skipped, because they are read elsewhere. */
  leavesUnitRules?: RegExp
  /** Grants with the same key count as one. */
  key?: (grant: G) => unknown[]
}

/**
 * Makes a reader for the grants of one kind. Results are cached by text, because many datasheets print the same ability
 * and every calculation for a unit asks again.
 */
export function createGrantReader<G extends LeaderGrantBase>({
  read,
  skipsEnhancements,
  leavesUnitRules,
  key,
}: GrantReaderOptions<G>) {
  const known = new Map<string, FoundGrant<G>[]>()
  const readText = (ability: GrantingAbility, unitRules: boolean): FoundGrant<G>[] => {
    const { description = '', fromEnhancement, grantsKeywords = [] } = ability
    const card = fromEnhancement ? `card ${grantsKeywords.join('|')}` : ''
    const textKey = [unitRules, card, description].join('\n')
    let found = known.get(textKey)
    if (!found) {
      found = clausesOf(description).flatMap((clause) => read(clause, unitRules, ability))
      known.set(textKey, found)
    }
    return found
  }
  return (
    datasheet: GrantingCharacter | null | undefined,
    readsUnitRules = confersAsUnit(datasheet),
  ): G[] => {
    const from = datasheet?.name ?? ''
    const seen = new Set<string>()
    return (datasheet?.abilities ?? []).flatMap((ability) => {
      if (!ability.description || (skipsEnhancements && ability.fromEnhancement)) return []
      const grants = readText(ability, readsUnitRules && !leavesUnitRules?.test(ability.name)).map(
        (found) => ({ ...found, source: ability.name, from }) as unknown as G,
      )
      if (!key) return grants
      return grants.filter((grant) => {
        const id = JSON.stringify(key(grant))
        return !seen.has(id) && seen.add(id)
      })
    })
  }
}
