import type { AbilityFacts, RuleEffect, StratagemEffect } from '../records'

// What the data build found in the rules texts, one file for each faction. Entries are stored by the key of their text,
// so that units with the same rule, boxed forces and characters that players build share them.

export interface StoredEffect extends Omit<RuleEffect, 'label' | 'ruleName'> {
  /** Added to the rule's name on its switch, if the rule has several. */
  choice?: string
}

export interface StoredAbility {
  /** For the unit itself, and for others of its list. */
  own?: readonly StoredEffect[]
  lent?: readonly StoredEffect[]
  facts?: AbilityFacts
  /** Written by hand, not read from the text. */
  written?: true
}

/** A rule of an army or detachment: found by name, then checked against its text. */
export interface StoredRule {
  name: string
  text: string
  effects: readonly StoredEffect[]
}

export interface StoredEffects {
  abilities: Record<string, StoredAbility>
  enhancements: Record<string, StoredAbility>
  stratagems: Record<string, Omit<StratagemEffect, 'phases'>>
  army: readonly StoredRule[]
  detachments: Record<string, readonly StoredRule[]>
}

/** A short hash. The build checks that no two texts have the same. */
export function textKey(text: string): string {
  let hash = 5381
  for (let at = 0; at < text.length; at++) hash = (Math.imul(hash, 33) ^ text.charCodeAt(at)) | 0
  return (hash >>> 0).toString(36)
}
