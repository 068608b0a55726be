import type { PhraseChanges, PhraseCondition, PhraseToken, SubjectOfChange } from './phrases'

// Splits a sentence into parts: whose attacks, what changes, under which conditions.

export interface SentencePart {
  subjects: SubjectOfChange[]
  changes: PhraseChanges[]
  conditions: PhraseCondition[]
  /**
   * Conditions that come before the changes in this part of the sentence. Later parts about the same subject inherit
   * them.
   */
  own: PhraseCondition[]
  /** The word that joins this part to the previous one. */
  joined: string
  instead?: boolean
}

const newPart = (joined: string): SentencePart => ({
  subjects: [],
  changes: [],
  conditions: [],
  own: [],
  joined,
})
const isEmpty = ({ subjects, changes, conditions }: SentencePart) =>
  !subjects.length && !changes.length && !conditions.length

export function sentencePartsOf(tokens: readonly PhraseToken[]): {
  parts: SentencePart[]
  shared: PhraseCondition[]
} {
  const parts: SentencePart[] = []
  const shared: PhraseCondition[] = []
  let part = newPart('')
  const close = (word: string) => {
    const next = newPart(word)
    if (part.conditions.length && !part.subjects.length && !part.changes.length) {
      // "…; if X, …": the condition belongs to the next part.
      if (parts.length) {
        next.conditions.push(...part.conditions)
        next.own.push(...part.conditions)
        next.joined = part.joined
      } else shared.push(...part.conditions)
    } else if (!isEmpty(part)) parts.push(part)
    part = next
  }
  for (const token of tokens) {
    if (token.type === 'break') close(isEmpty(part) && /or$/.test(part.joined) ? part.joined : token.word)
    else if (token.type === 'subject') part.subjects.push(token.subject)
    else if (token.type === 'change') part.changes.push(token.changes)
    else if (token.type === 'condition') {
      part.conditions.push(token.condition)
      if (!part.changes.length) part.own.push(token.condition)
    } else if (token.type === 'instead') part.instead = true
  }
  close('')
  // A condition at the very end belongs to the previous part.
  parts.at(-1)?.conditions.push(...part.conditions)
  // Apply "instead" to the previous part as well: in "They have +2 S and +2 AP instead", it refers to both changes.
  for (let at = parts.length - 1; at > 0; at--) {
    const { instead, subjects, joined } = parts[at]!
    if (instead && !subjects.length && /^(?:and|,|, and)$/.test(joined)) parts[at - 1]!.instead = true
  }
  return { parts, shared }
}

/**
 * Whether this part only gives another version of the same save or re-roll, as in "re-roll Wound rolls of 1, or any of
 * them while …". The player doesn't choose then: the better version that applies is used.
 */
const isVariant = ({ changes }: SentencePart, parts: readonly SentencePart[]): boolean =>
  (['fnp', 'invuln'] as const).some(
    (save) =>
      changes.some((each) => each[save]) &&
      parts.some((part) => part.changes !== changes && part.changes.some((each) => each[save])),
  ) ||
  (['rerollHit', 'rerollWound'] as const).some(
    (roll) =>
      changes.some((each) => each[roll] === 'failed') &&
      parts.some((part) => part.changes.some((each) => each[roll] === 'ones')),
  )

/** The parts between which the player chooses. */
export function alternativesOf(parts: readonly SentencePart[]): SentencePart[][] {
  const isOr = (part: SentencePart) =>
    /^(?:, )?or$/.test(part.joined) && part.changes.length > 0 && !isVariant(part, parts)
  if (!parts.some(isOr)) return [[...parts]]
  const groups: SentencePart[][] = []
  for (const part of parts) {
    const apart = isOr(part) || (part.joined === ',' && !part.subjects.length && part.changes.length > 0)
    if (apart || !groups.length) groups.push([part])
    else groups.at(-1)!.push(part)
  }
  return groups
}
