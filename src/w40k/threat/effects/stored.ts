import type { RuleEffect, ShootingWaivers, StratagemEffect } from '../records'

// Effects that the data build found in the rules texts, in one file for each faction. They are stored by a hash of the
// text, so that all units with the same rule share them, even those in boxed forces and characters that players build.

export interface StoredEffect extends Omit<RuleEffect, 'label' | 'ruleName'> {
  /** Added to the rule's name on this effect's switch, if the rule has several effects to choose from. */
  choice?: string
}

export interface StoredAbility {
  /** The ability's effects on its own unit; `lent` has those on other units of the list. */
  own?: readonly StoredEffect[]
  lent?: readonly StoredEffect[]
  facts?: ShootingWaivers
  /** Written by hand, not read from the text. */
  written?: true
}

/** A rule of an army or detachment. It is found by its name, then checked by `text`, the hash of its text. */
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
