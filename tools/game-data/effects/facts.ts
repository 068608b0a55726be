import { sentencesIn } from '@/w40k/lists/rules/phrases'
import type { ShootingWaivers } from '@/w40k/threat/records'

// Finds out whether a unit can still shoot after it Fell Back or Advanced.

const CAN =
  /\bcan (?:still |also )*(?:(?:shoot|charge|declare a charge|start Actions?)(?:, | and | or )?)*shoot(?: and charge)?\b[^.;]*?\b(?:after|although|though|in a turn in which) (?:it|they|this unit|that unit|the unit)[^.;]*/gi
const CONDITIONS = /\b(?:if|unless|once per|pick|until|choose|when|whenever|spend)\b/i

/** Reads from a rules text whether the unit can shoot after it Fell Back or Advanced. */
export function readShootingWaivers(text: string): ShootingWaivers | undefined {
  for (const sentence of sentencesIn(text)) {
    const [said] = sentence.match(CAN) ?? []
    if (!said || CONDITIONS.test(sentence)) continue
    const leading = /^While (?:this model|the equipped model|the bearer) leads a unit/.test(sentence)
    if (/\bwhile\b/i.test(sentence) && !leading) continue
    const fellBack = /\bFell Back\b/.test(said)
    const advanced = /\bAdvanced\b/.test(said)
    if (!fellBack && !advanced) continue
    return {
      ...(fellBack && { waivesFallBack: true }),
      ...(advanced && { waivesAdvance: true }),
      ...(leading && { whileLeading: true }),
    }
  }
  return undefined
}
