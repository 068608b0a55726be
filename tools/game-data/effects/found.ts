import type { StoredEffect } from '@/w40k/threat/effects/stored'
import type { SupportScope } from '@/w40k/threat/records'

/** What the readers find in one text, before anybody knows the name of its rule. */

export interface FoundEffect extends StoredEffect {
  /** Whom a rule of the army or the detachment, or a stratagem, names. */
  reaches?: SupportScope & { modelsOnly?: true }
}

export interface Reading {
  /** For the units that have the rule. */
  effects: FoundEffect[]
  /** For other units of the list. */
  support: FoundEffect[]
  /** Sentences with a number that the simulator knows and no form for them. */
  unread: string[]
}

/** What kind of rule a text belongs to: it decides who "this unit" and "friendly units" are. */
export type TextKind = 'ability' | 'enhancement' | 'stratagem' | 'army' | 'detachment'
