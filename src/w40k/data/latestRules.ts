import { lookupTable } from '@/basics/lookupTable'
import latest from './latestRules.json'

// The rules that the publisher's latest update changed. The file is large, so only the pages that show it load it.

export type RuleChangeKind =
  'army-rule' | 'detachment' | 'detachment-rule' | 'enhancement' | 'stratagem' | 'datasheet' | 'faq' | 'base'

export type NamesChange =
  `${'new' | 'changed' | 'gone'}${'Abilities' | 'Weapons' | 'Rules' | 'Stratagems' | 'Enhancements'}`

/** A value that has changed. `figure` is the heading of its column. */
export type RuleValueChange = readonly [figure: string, was: string, now: string]

/** Names of what is new, changed or gone, or the changed values of a model, a weapon, a stratagem or the whole unit. */
export type ChangeLine =
  { change: NamesChange; names: readonly string[] } | { of?: string; figures: readonly RuleValueChange[] }

export interface RuleChange {
  kind: RuleChangeKind
  name: string
  detachment?: string
  unitId?: string
  /** The change in our own words. */
  text?: string
  lines?: readonly ChangeLine[]
}

let rules: Readonly<Record<string, readonly RuleChange[] | undefined>> | undefined

export function ruleChangesOf(factionId: string): readonly RuleChange[] {
  rules ??= lookupTable(Object.entries(latest as unknown as Record<string, RuleChange[]>))
  return rules[factionId] ?? []
}
