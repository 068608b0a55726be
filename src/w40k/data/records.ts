import type { EditionId } from '@/prefs/editions'

// The records of one edition's game content. They never change once they are installed, so anything derived from a
// record can be cached by the record's identity. Texts are English and are the keys of the game-content translation;
// characteristics are texts exactly as printed.

export type { EditionId }

export interface Edition {
  id: EditionId
  label: string
  /** Where the data set comes from; no screen shows it. */
  source: string
  factions: Faction[]
  schemaVersion?: number
  /** What rules do in the simulator, by faction id. Set only for downloaded editions. */
  effects?: Record<string, object>
}

export interface Faction {
  id: string
  name: string
  edition: EditionId
  hasDatasheets: boolean
  /** Version of the document with the faction's points. */
  version?: string
  generatedAt?: string
  unitCount?: number
  units: Datasheet[]
  detachments?: Detachment[]
  armyRules?: ArmyRule[]
  enhancementMigrations?: EnhancementMigration[]
  /** Id of another faction whose codex this faction uses, if any. */
  codexLender?: string
}

export interface Datasheet {
  id: string
  name: string
  points?: number
  pointsTbd?: boolean
  role?: string
  keywords: string[]
  modelKeywords?: ModelKeyword[]
  cardFactionKeywords?: string[]
  statlines: ModelProfile[]
  weapons: WeaponProfile[]
  abilities: DatasheetAbility[]
  ruleRefs: string[]
  composition?: Composition
  options?: unknown[]
  pricing: PricingTier[]
  alliedPricing?: PricingTier[]
  wargear?: WargearPrice[]
  requisition?: RequisitionPricing
  legends?: boolean
  support?: boolean
  supportIf?: SupportCondition
  attachTo?: string[]
  attachToKeywords?: string[][]
  leaderCap?: LeaderCap
  attachAllowance?: AttachAllowance
  attachJoin?: AttachJoin
  attachProxy?: AttachProxy
  ownSplit?: OwnSplitRule
  keywordChoice?: KeywordChoice
  agentAllowances?: AgentAllowance[]
  codexAlias?: string
  codexOf?: string
  codexPreview?: string
  codexSupersededBy?: string
  codexRetiredBy?: string
  replacesId?: string
  legacyIds?: string[]
  legacyNames?: string[]
  sheetNote?: string
  /** The box id of a Combat Patrol unit. */
  combatPatrol?: string
  /** The build of a Crucible character. */
  crucible?: unknown
}

export interface ModelProfile {
  label: string
  M: string
  T: string
  Sv: string
  W: string
  Ld: string
  OC: string
  base: string
  InvSv?: string
  /** Shown for reference only: not a profile that the unit fields. */
  ref?: boolean
}

export type WeaponKind = 'ranged' | 'melee'

export interface WeaponProfile {
  name: string
  kind: WeaponKind
  range: string
  a: string
  skill: string
  s: string
  ap: string
  d: string
  keywords: string[]
  ref?: boolean
}

export interface DatasheetAbility {
  name: string
  description: string
  wargearConditional?: boolean
  ownRule?: boolean
  cardSection?: boolean
  /** The heading on the datasheet under which the ability is listed ("Dread Abilities"). */
  section?: string
}

export interface ModelKeyword {
  keyword: string
  models: string[]
}

export interface KeywordChoice {
  name: string
  options: string[]
  /** Changes to characteristics and weapon profiles, by option. */
  mods?: Record<string, StatMod[]>
}

export interface PricingTier {
  models?: number
  points: number
  counts?: Record<string, number>
}

export interface WargearPrice {
  name: string
  points: number
}

export interface RequisitionPricing {
  from: number
  pricing: PricingTier[]
  alliedPricing?: PricingTier[]
}

export interface LeaderCap {
  max: number
  maxOneWithKeyword?: string
  requiresKeyword?: string
  noDuplicates?: boolean
  minModels?: number
}

export interface AttachAllowance {
  joins?: boolean
  alongside: string[]
  maxOthers?: number
  /** If set, the rule applies to these bodyguards only. */
  bodyguards?: string[]
  noDuplicates?: boolean
  uniqueName?: string
}

export interface AttachJoin {
  targets: string[]
  mandatory?: boolean
  ledBy?: string
  exclusivePair?: [string, string]
}

export interface AttachProxy {
  proxyOf: string[]
  subject?: string[]
  excluding?: string
}

export interface AttachExtension {
  units?: string[]
  keywords?: string[]
}

export interface SupportCondition {
  armyIncludes: string[]
}

export interface AgentAllowance {
  enabler: string
  exempt: string
  category: 'char' | 'ret' | 'req'
}

export interface OwnSplitRule {
  ability: string
  by: 'each' | 'model'
  n?: number
  /** If the unit splits by model type: the type that forms the first half. `b` is the type of the second half. */
  a?: string
  b?: string
}

export interface Detachment {
  name: string
  /** The cost in Detachment Points; 0 in an edition without them. */
  dp?: number
  /** Detachments that share a tag exclude each other. */
  tag?: string
  objective?: string
  objectiveAlternatives?: string[]
  rules?: DetachmentRule[]
  enhancements?: Enhancement[]
  upgrades?: Enhancement[]
  stratagems?: Stratagem[]
  musterKeyword?: MusterKeyword
  bans?: UnitBans
  chapter?: string
  offeredFrom?: string
  combatPatrol?: string
  codexPreview?: string
  codexSupersededBy?: string
  codexRetiredBy?: string
}

export interface UnitBans {
  units?: string[]
  keywords?: string[]
  except?: string[]
}

export interface DetachmentRule {
  name: string
  description: string
  appliesTo?: UnitScope
  keywordGrants?: KeywordGrant[]
  grants?: RuleGrant[]
  /** Army rules and abilities that all units of the army lose because of the detachment, allies included. */
  endsArmyRules?: string[]
}

export interface KeywordGrant {
  keyword: string
  subjects: string[]
  excludes?: string[]
  ifWarlord?: string[]
}

export interface RuleGrant {
  name: string
  description: string
  modelsOnly?: boolean
}

export interface MusterKeyword {
  name: string
  units?: string[]
  except?: string[]
  options: string[]
  barred?: Record<string, string[]>
  leadersShare?: boolean
}

export interface Enhancement {
  name: string
  points?: number
  pointsTbd?: boolean
  text?: string
  /**
   * Clauses that say who may take the Enhancement; read from its text if absent. If the list is empty, there are no
   * restrictions.
   */
  restrictedTo?: string[]
  onUnit?: boolean
  granted?: boolean
  onePerArmy?: boolean
  statMods?: StatMod[]
  grantsKeywords?: string[]
  grantsWeapon?: WeaponProfile[]
  grants?: RuleGrant[]
  attachExtends?: AttachExtension
}

export interface Stratagem {
  name: string
  cost: number
  category: string
  turn?: 'your' | 'opponent' | 'either'
  when: string
  target: string
  effect: string
  restrictions?: string
  appliesTo?: UnitScope
  /** Which unit can be the second target: "…, plus one friendly WAR DOG unit". */
  alongside?: UnitScope
}

export interface UnitScope {
  keywords?: string[]
  allKeywords?: string[]
  excludeKeywords?: string[]
  units?: string[]
  excludeUnits?: string[]
  anyOf?: UnitScope[]
}

export interface ArmyRule {
  name: string
  description: string
  codexPreview?: string
  codexReplaces?: string[]
  /** A sub-rule of the faction's main army rule. */
  detail?: boolean
  musterOnly?: boolean
  /** The rule applies only to units that have an ability with the rule's name. */
  selfScoped?: boolean
  onCards?: boolean
  bans?: UnitBans
  grants?: RuleGrant[]
}

export interface EnhancementMigration {
  from: string
  to: string
}

export type StatKey = 'M' | 'T' | 'Sv' | 'W' | 'Ld' | 'OC'
export type WeaponStatKey = 'range' | 'a' | 'skill' | 's' | 'ap' | 'd'

/** A change to characteristics or weapon profiles. Records in the data leave out `source`. */
export interface StatMod {
  source?: string
  unitScope?: StatModScope
  statDelta?: Partial<Record<StatKey, number>>
  statSet?: Partial<Record<StatKey, number>>
  weaponDelta?: Partial<Record<WeaponStatKey, number>>
  weaponScope?: WeaponScope
  weaponKeywords?: string[]
  /** How much the value of a keyword rises if the weapon already has that keyword. */
  raisesHeld?: number
  unitWide?: boolean
  whenLeading?: boolean
  ledScope?: string
  bearerOnly?: boolean
  oneWeapon?: boolean
  /**
   * For wargear that changes only the model carrying it: the unit's values change only if every model has the wargear.
   */
  everyModel?: boolean
  crusade?: boolean
}

export interface StatModScope {
  keywords?: string[]
  anyKeywords?: string[]
  excludeKeywords?: string[]
  wholeAttachedUnit?: boolean
}

export interface WeaponScope {
  kind?: WeaponKind
  names?: string[]
  nameIncludes?: string[]
  keywords?: string[]
  withoutKeywords?: string[]
  damageEquals?: string | number
}

/** Which models make up a unit, and what each may carry. */
export interface Composition {
  models: CompModel[]
  singleModel?: boolean
  groupMax?: number
  sharedCaps?: SharedCap[]
  weaponCounts?: Record<string, number>
  modelMigrations?: ModelMigration[]
  optionMigrations?: OptionMigration[]
}

export interface CompModel {
  name: string
  min?: number
  max?: number
  sizeRules?: SizeRule[]
  /** Models of this type fill the unit up to its size. */
  fill?: boolean
  /** Models of this type don't count towards the unit size. */
  beyondSize?: boolean
  team?: string
  groupKey?: string
  groupMax?: number
  perModel?: boolean
  fixedWeapons: WeaponProfile[]
  fixedWeaponCounts?: Record<string, number>
  fixedAbilities?: { name: string; text: string }[]
  crossMax?: Record<string, number>
  weaponGroups: WeaponGroup[]
  statMatch?: string
  statSet?: Partial<Record<StatKey, string | number>>
  statLabel?: string
}

export interface SizeRule {
  op: 'atLeast' | 'lessThan' | 'atMost' | 'greaterThan'
  models: number
  setMin?: number
  setMax?: number
}

export interface WeaponGroup {
  name: string
  kind?: 'one' | 'multi' | 'optional'
  min?: number
  max?: number
  rangedMax?: number
  defaults?: string[]
  battlegear?: boolean
  options: WeaponOption[]
}

export interface WeaponOption {
  name: string
  key?: string
  weapons: WeaponProfile[]
  weaponNames?: string[]
  count?: number
  weaponCounts?: Record<string, number>
  optMax?: number
  sizeRules?: SizeRule[]
  unitMax?: number
  requires?: string[]
  excludes?: string[]
  clearsGroups?: string[]
  grantsAbility?: string[]
  text?: string
  addWounds?: number
  statLabel?: string
  addKeyword?: string
  confersKeyword?: string
}

export interface SharedCap {
  key: string
  max: number
  sizeRules?: SizeRule[]
  models?: string[]
  options?: { model: string; option: string; group?: string }[]
}

export interface ModelMigration {
  from: string
  to: string
  /**
   * Only models with one of these options change their type. Maps each option's old key to its new one, or to "" if the
   * option is dropped.
   */
  splitOption?: Record<string, string>
  asOption?: string | string[]
  mergePicks?: boolean
}

export interface OptionMigration {
  from: string[]
  to: string | string[]
  model?: string
  fromModel?: string
}
