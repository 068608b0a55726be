// The option trees from which players build their own characters.

export interface CrucibleCountSpec {
  scope?: string
  node?: string
  keyword?: string
  any?: boolean
  /** Whether nested options count too, not only those of the first level. */
  deep?: boolean
}

type Comparison = 'lessThan' | 'atMost' | 'greaterThan' | 'atLeast' | 'equalTo' | 'notEqualTo'
export type CrucibleConditionOperator = Comparison | 'instanceOf' | 'notInstanceOf'

interface Belonging {
  op: 'instanceOf' | 'notInstanceOf'
  scope?: string
  keyword?: string
  node?: string
}

export type CrucibleCondition =
  | boolean
  | { all: CrucibleCondition[] }
  | { any: CrucibleCondition[] }
  | { count: CrucibleCondition[]; min: number; max?: number }
  | { detachment: string; op: CrucibleConditionOperator; n: number }
  | (CrucibleCountSpec & { op: Comparison; n: number })
  | Belonging

export interface CrucibleModifier {
  type: 'set' | 'increment' | 'decrement' | 'add' | 'remove' | 'append' | 'set-primary'
  field: string
  value?: string | number
  when?: CrucibleCondition
  scope?: string
  /** Path of the profiles that the modifier changes; ends with "profiles." and their type. */
  affects?: string
  join?: string
  repeats?: { count: CrucibleCountSpec; every: number; roundUp?: boolean; times: number }[]
}

export interface CrucibleConstraint {
  id: string
  type: 'min' | 'max'
  value: number
  scope: string
}

export interface CrucibleProfile {
  type: 'Unit' | 'Ranged Weapons' | 'Melee Weapons' | 'Abilities'
  name: string
  chars?: Record<string, string>
  modifiers?: CrucibleModifier[]
  hidden?: boolean
  /** Key of the ability's text. */
  text?: string
  leaderRaw?: string
  leaderNote?: string
  invuln?: string
  invulnNote?: string
}

export interface CrucibleRule {
  name: string
  hidden?: boolean
  modifiers?: CrucibleModifier[]
}

export interface CrucibleNode {
  /** Identifies the option in saved lists and share codes. */
  key: string
  name: string
  kind: 'entry' | 'group'
  type?: string
  /** Id of the shared definition that this node repeats. */
  ref?: string
  children: CrucibleNode[]
  constraints: CrucibleConstraint[]
  modifiers: CrucibleModifier[]
  profiles: CrucibleProfile[]
  rules: CrucibleRule[]
  keywords: string[]
  pts?: number
  hidden?: boolean
}

/** A kind of character that players can build: the root of a tree of options. */
export type CrucibleArchetype = CrucibleNode

/** The rule that every character built by a player has. */
export const CRUCIBLE_RULE = {
  name: 'Crucible',
  text: 'Up to 3 units in your army can have this ability, and those units cannot be given Enhancements.',
}

/** The options from which players of one faction build characters. */
export interface CrucibleBook {
  archetypes: CrucibleArchetype[]
  /** Rule texts by name. A rule without a text is never listed as an ability of the datasheet. */
  rules: ReadonlyMap<string, string | null>
  /** Texts of abilities and Leader notes, by the keys that refer to them. */
  texts: ReadonlyMap<string, string>
}
