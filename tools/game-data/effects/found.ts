import type { StoredEffect } from '@/w40k/threat/effects/stored'
import type { SupportScope } from '@/w40k/threat/records'

// The effects read from one text, before the name of its rule is known.

export interface FoundEffect extends StoredEffect {
  /** The units named by an army rule, a detachment rule or a stratagem. */
  reaches?: SupportScope & { modelsOnly?: true }
}

export interface RulesTextEffects {
  /** Effects for the units that have the rule. */
  effects: FoundEffect[]
  /** Effects for other units of the list. */
  support: FoundEffect[]
  /** Sentences about a number that the simulator uses, but in a wording that can't be read. */
  unread: string[]
}

/** What kind of rule a text belongs to: it decides who "this unit" and "friendly units" are. */
export type RuleKind = 'ability' | 'enhancement' | 'stratagem' | 'army' | 'detachment'
