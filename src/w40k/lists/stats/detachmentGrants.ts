import { lowerKey } from '@/basics/names'
import type { DetachmentRule, WeaponKind } from '@/w40k/data/records'
import { memoByRecord } from '@/w40k/lists/memo'
import { sentencesIn } from '@/w40k/lists/rules/phrases'
import type { WeaponKeywordGrant } from '@/w40k/lists/stats/attachedUnitRecords'
import { bracketedKeywords } from './weaponSubjects'

// Reads from the text of a detachment rule which keywords it gives to weapons for the whole battle.

/** A text with one of these phrases is about a moment, a condition or a choice, so it gives nothing permanent. */
const CONDITIONAL =
  /\b(?:until the (?:end|start) of|at the (?:start|end) of|whenever|once per|this phase|that turn|is (?:picked|selected) to|while|if\s|unless|choose one|can make a|battle rounds?\b)/i

const GRANT =
  /^(?:(ranged|melee)\s*)?(?:attacks (?:made by|by|of)|weapons (?:carried by|of))\s+(?:friendly|your)\s+((?:(?!\b(?:have|against)\b)[^.[])+?)\s+(units|models)\s+have\s*(?:the\s+)?((?:\[[^\]]+\](?:\s*and\s*)?)+)\s*(?:(?:ability|abilities)\s*)?\.$/i

export const detachmentWeaponGrants = memoByRecord(
  (rule: Pick<DetachmentRule, 'name' | 'description'>): WeaponKeywordGrant[] => {
    const text = (rule.description ?? '').replace(/\s+/g, ' ')
    if (CONDITIONAL.test(text)) return []
    const grants = new Map<string, WeaponKeywordGrant>()
    for (const piece of sentencesIn(text.replaceAll('•', '\n'))) {
      const [, kind, subject, noun, keywords] = GRANT.exec(piece.trim()) ?? []
      if (!subject || !noun || !keywords) continue
      for (const keyword of bracketedKeywords(keywords)) {
        const grant: WeaponKeywordGrant = {
          keyword,
          kind: kind?.toLowerCase() as WeaponKind | undefined,
          source: rule.name,
          from: rule.name,
          subject: subject.trim(),
          subjectNoun: noun.toLowerCase() as WeaponKeywordGrant['subjectNoun'],
        }
        const key = [keyword, grant.kind, grant.subject].join('|')
        if (!grants.has(key)) grants.set(key, grant)
      }
    }
    return [...grants.values()]
  },
)

/** Whether the phrase is made of these words and nothing else. */
function spelled(phrase: string, words: readonly string[]): boolean {
  let left = ` ${lowerKey(phrase)} `
  const entries = [...new Set(words.map(lowerKey))].filter(Boolean).sort((a, b) => b.length - a.length)
  for (const entry of entries) {
    while (left.includes(` ${entry} `)) left = left.replace(` ${entry} `, '  ')
  }
  return !left.trim()
}

/**
 * Whether a rule for INFANTRY units applies to a unit with these keywords. Assumes that it does if `subject` has words
 * that aren't keywords: "WOUNDED INFANTRY".
 */
export function grantReaches(
  subject: string | undefined,
  words: readonly string[],
  vocabulary: readonly string[],
): boolean {
  if (!subject) return true
  const alternatives = subject.split(/\s*\/\s*/).filter((phrase) => phrase.trim())
  if (!alternatives.every((phrase) => spelled(phrase, vocabulary))) return true
  return alternatives.some((phrase) => spelled(phrase, words))
}
