// Types of Kill Team's read-only game data. Rosters, battles and share codes store the ids of teams, datacards, choices
// and options, and the names of rules and equipment, so none of these may ever change.

export type KTAlliance = 'imperium' | 'chaos' | 'xenos'

export interface KTTeam {
  id: string
  name: string
  alliance: KTAlliance
  /** Names of the team's rules, used if the rules data lacks the team. */
  rules: string[]
  equipment: string[]
  operatives: KTOperative[]
  limits: KTLimit[]
  checks?: KTCheck[]
}

export interface KTOperative {
  id: string
  name: string
  keywords: string[]
  apl: number
  /** Whole inches, as `6"`. */
  move: string
  save: string
  wounds: number
  weapons: KTWeapon[]
  abilities?: string[]
  actions?: KTAction[]
  /** Categories under which the team's limits count the operative. */
  cats: string[]
  choices?: KTChoice[]
  min?: number
  max?: number
  catRules?: KTCatRule[]
  /** Names of team limits. The operative counts towards the first of them that isn't full. */
  slots?: string[]
  rules?: KTAdjustRule[]
}

export interface KTAction {
  name: string
  ap?: number
}

export interface KTWeapon {
  /** Unique on its datacard. On another datacard, a weapon with the same id can have a different profile. */
  id: string
  name: string
  melee: boolean
  atk: string
  hit: string
  /** Normal and critical damage, as "3/5". */
  dmg: string
  /** Its weapon rules, joined by ", "; empty if it has none. */
  wr: string
  /** Id of the choice that gives an operative this weapon. */
  group?: string
}

export interface KTChoice {
  id: string
  name: string
  min: number
  max: number
  options: KTChoiceOption[]
  default?: string
}

export interface KTChoiceOption {
  id: string
  name: string
  weapons: string[]
  teamMax?: number
  /** Replaces the datacard's save. */
  save?: string
  rules?: KTAdjustRule[]
}

export interface KTLimit {
  category: string
  min?: number
  max?: number
  rules?: KTAdjustRule[]
}

/**
 * What to count in a team: the operatives in `ops` and each picked option in `options`; without either, the operatives
 * of category `cat`.
 */
export interface KTCountTarget {
  ops?: string[]
  options?: string[]
  cat?: string
}

export interface KTCountCondition extends KTCountTarget {
  atLeast?: number
  atMost?: number
}

export interface KTCountMultiplier extends KTCountTarget {
  each?: number
  times?: number
}

export interface KTAdjustRule {
  when?: KTCountCondition[]
  anyOf?: KTCountCondition[]
  per?: KTCountMultiplier[]
  field: 'min' | 'max'
  set?: number
  by?: number
}

export interface KTCatRule {
  when?: KTCountCondition[]
  anyOf?: KTCountCondition[]
  remove?: string[]
  add?: string[]
}

export interface KTCheck extends KTCountTarget {
  label: string
  kind?: 'max'
  max?: number
  min?: number
  /** Id of a datacard: `min` only applies if an operative with that datacard is in the team. */
  op?: string
}

/**
 * The moments at which the app reminds the player of a rule. With "select", the player also picks the rule's options in
 * the roster.
 */
export type KTRuleTag =
  | 'select'
  | 'setup'
  | 'tp-start'
  | 'initiative'
  | 'ready'
  | 'gambit'
  | 'firefight-start'
  | 'activation'
  | 'shoot'
  | 'fight'
  | 'attack'
  | 'action'
  | 'activation-end'
  | 'enemy'
  | 'defend'
  | 'counteract'
  | 'incapacitated'
  | 'firefight-end'
  | 'tp-end'
  | 'battle-end'
  | 'always'

export interface KTRule {
  /** Also identifies the rule: rosters and battles store it. */
  name: string
  when: KTRuleTag[]
  line: string
  more?: string
  fx?: KTEffect[]
  options?: KTRuleOption[]
  /** How many of the `options` the player picks: 1 if absent, 0 if there is nothing to pick. */
  picks?: number
  limit?: 'tp' | 'battle'
  ap?: number
  /** Operatives with this rule, or of category `killOpCat`, don't count for the opponent's kill op. */
  killOp?: 'out'
  killOpCat?: string
  /**
   * The rule outlasts its moment: a used firefight ploy also works while the enemy acts, an ability for the team
   * continues after its operative has fallen, and a gambit's pick is kept for the whole battle.
   */
  lasts?: true
  /** A ploy that can't be used in the first turning point. */
  later?: true
  /** The most command points that the ploy can cost on top of its usual price. */
  dearer?: number
  /** Ploys that this rule can make free: their names, or "strategy" or "firefight" for all of a kind. */
  free?: string[]
  /** The rule only makes ploys free for a team with fewer operatives than this. */
  below?: number
  /** A strategy ploy that swaps an option picked before the battle for another, until the turning point ends. */
  swaps?: true
  /** The rule lets the team take one more piece of equipment. */
  gear?: true
  /** The operatives that this rule is about get no weapons from equipment. */
  cardWeapons?: true
  /** The operatives that this rule is about, those of category `killOpCat`, activate twice in each turning point. */
  twice?: true
  /** An ability or action whose effects are for the whole team. */
  forTeam?: true
  /**
   * The wounds with which this rule brings back a fallen operative in a later turning point; `true` for all of them.
   */
  anew?: number | true
}

export interface KTRuleOption {
  name: string
  line: string
  fx?: KTEffect[]
}

export interface KTPool {
  name: string
  start?: number
}

export interface KTMark {
  name: string
  levels?: string[]
  start?: string
  killOp?: 'down'
}

export interface KTTeamRules {
  archetypes: string[]
  rules: KTRule[]
  strategy: KTRule[]
  firefight: KTRule[]
  equipment: KTRule[]
  abilities: Record<string, KTRule>
  actions: Record<string, KTRule>
  pools?: KTPool[]
  marks?: KTMark[]
  /** Ids of the datacards between which an operative can change during a battle. */
  forms?: string[]
}

/** What a rule changes on a datacard or in the simulation. */
export interface KTEffect {
  on?: 'ranged' | 'melee'
  match?: string
  not?: string
  /** The effect only changes weapons with this weapon rule. */
  has?: string
  /** The effect is only for operatives with one of the keywords in `only`, if set, and none of those in `except`. */
  only?: string[]
  except?: string[]
  /** A condition in words: the player judges it. */
  if?: string
  wr?: string
  atk?: number
  hit?: number
  dmg?: number
  normal?: number
  /** A number changes critical damage. `true` lets a damage reduction (`dr`) apply to critical hits, too. */
  crit?: number | true
  max?: number
  apl?: number
  move?: number
  save?: number
  reroll?: 'attack' | 'defence'
  how?: 'one' | 'any' | 'ceaseless' | 'relentless' | 'ones'
  dr?: number
  min?: number
  first?: true
  cover?: number
  /** One defence dice counts as this kind of success without a roll. */
  kept?: 'normal' | 'crit'
  dcrit?: number
  ignoreWr?: string
  /**
   * The operative ignores being injured: fully, only for its Move ('move'), or only for the Hit of the weapons that
   * `on` or `match` select.
   */
  noInjury?: true | 'move'
  /** The operative can counteract on a Conceal order, too; with 'ready' at any time, even before its own activation. */
  counteract?: true | 'ready'
  weapon?: Omit<KTWeapon, 'id' | 'group'>
}
