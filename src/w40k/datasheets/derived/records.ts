import type {
  Datasheet,
  EditionId,
  ModelKeyword,
  StatMod,
  Stratagem,
  UnitScope,
  WeaponKind,
  WeaponProfile,
} from '@/w40k/data/records'
import type { ModelLoadout } from '@/w40k/lists/loadout/instances'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import type { LeadTargets } from '@/w40k/lists/rules/attachment/attachTargets'
import type {
  AttachedUnitEffects,
  AttachedUnitMember,
  GrantedAbility,
  WeaponKeywordGrant,
} from '@/w40k/lists/stats/attachedUnitRecords'
import type { StatBlock } from '@/w40k/lists/stats/statBlocks'
import type { BuffedWeapon } from '@/w40k/lists/stats/weaponBuffs'

// Datasheets as displayed, with all changes by the list and the running battle.

/** The order in which a sheet shows its rows: the unit's own rules, those of army and detachment, core abilities. */
export const ABILITY_BANDS = ['own', 'rules', 'core'] as const
export type AbilityRowGroup = (typeof ABILITY_BANDS)[number]

export interface AbilityRow {
  /** Unique within a sheet. */
  key: string
  name: string
  description: string
  /** The datasheet's heading above the ability or, for an added row, its source: "Army", "Detachment", "Wargear" … */
  tag?: string
  /** Applies only to the models of units that the rule names, not to everyone attached to them. */
  modelsOnly?: true
  band: AbilityRowGroup
}

/** An ability row of the whole unit, with the members that have the ability. */
export interface UnitAbilityRow extends AbilityRow {
  /** Index in `UnitView.members` of the first unit that has the ability. */
  memberIdx: number
  /** The unit that the character leads or supports. */
  attachedTo?: string
  /** In an attached unit: the member that has the ability, if only one does. */
  memberName?: string
  /** In an attached unit: the members that have the ability, if several do. */
  memberNames?: string[]
  /** Only repeats the invulnerable save shown in the characteristics. */
  repeatsStat?: true
}

/** A keyword given to all weapons, or only to those of one `kind` or with the keyword `on`. */
export interface GivenKeyword {
  kind?: WeaponKind
  on?: string
  keyword: string
}

export interface BattlegearItem {
  name: string
  count: number
  text: string
}

/** A choice that the player made for the army or a card, in force in the running battle. */
export interface BattleChoice {
  /** The rule that offers the choice. */
  rule: string
  option: string
  text: string
  /** Applies to all units in `scope`, not only to those whose card has the rule. */
  scoped?: boolean
  scope?: UnitScope
  statDelta?: StatMod['statDelta']
  weaponDelta?: StatMod['weaponDelta']
  weaponScope?: StatMod['weaponScope']
  /** Affects all models of an attached unit if one of its members is in `scope`. */
  ofUnits?: boolean
  /** A further change to the weapons of units in `appliesTo`, and of everyone attached to them. */
  besides?: { appliesTo: UnitScope; weaponDelta: StatMod['weaponDelta'] }
}

/** The state of a battle, as far as datasheets show it. */
export interface BattleInputs {
  battleChoices?: readonly BattleChoice[]
  /** The battle round; absent outside a battle. */
  round?: number
  /** The name of the mission twist in force. */
  twist?: string
}

export interface SheetInput extends BattleInputs {
  edition: EditionId
  /** The unit's faction; for an ally, the ally's own. */
  factionId: string
  unit: Datasheet
  /** `roster` and `rosterUnit` are absent while the datasheet is browsed. */
  roster?: Roster
  rosterUnit?: RosterUnit
  family?: AttachedUnitEffects
}

export interface SheetProfile {
  statBlocks: StatBlock[]
  abilityRows: AbilityRow[]
}

export interface DerivedSheet extends SheetProfile {
  /** Number of models at the chosen size. */
  size: number
  ranged: WeaponProfile[]
  melee: WeaponProfile[]
  /** Names of the weapon rows that show how many models carry the weapon. */
  rangedCount: ReadonlySet<string>
  meleeCount: ReadonlySet<string>
  /** How many of this weapon the unit has. Undefined if no number is shown. */
  badge: (weapon: WeaponProfile) => number | undefined
  /** Returns the weapon as changed by rules, Enhancements and choices, with the names of what changed it. */
  buffWeapon: (weapon: WeaponProfile) => BuffedWeapon
  battlegear: BattlegearItem[]
  modelLoadouts: ModelLoadout[]
  extraKeywords: string[]
  lostKeywords: string[]
  grantedKeywords: WeaponKeywordGrant[]
  canLead: LeadTargets
  /** The unit that this one is attached to. `led` lists the weapons and the Upgrade of that unit. */
  bodyguard?: RosterUnit
  led?: { weapons: string[]; upgrade?: string }
  coreStratagems: Stratagem[]
  detStratagems: Stratagem[]
}

export interface UnitViewInput extends BattleInputs {
  edition: EditionId
  factionId: string
  unit: Datasheet
  roster?: Roster
  rosterUnit?: RosterUnit
  /**
   * Destroyed units of this side, such as "Boyz::u1::list1". `destroyedList` is the id of the list that the shown unit
   * is in.
   */
  destroyed?: readonly string[]
  destroyedList?: string
  /** The unit's attachments are final, as in a battle. */
  settled?: boolean
}

export interface UnitViewMember extends AttachedUnitMember {
  state: DerivedSheet
  points?: number
  dead: boolean
  factionKeywords: string[]
}

export interface UnitView {
  /** Whether the unit consists of several units attached to each other, such as a squad with its leader. */
  family: boolean
  /** The attached characters first, the bodyguard last. */
  members: UnitViewMember[]
  unitName: string
  totalPoints?: number
  settled: boolean
  abilityRows: UnitAbilityRow[]
  /** What the card says about leading, for a character that leads nobody yet. */
  canLeadNote?: string
  /** Printed keywords that the unit still has; `extraKeywords` are those that it gained. */
  keywords: string[]
  extraKeywords: string[]
  /** `keywords` and `extraKeywords` without the faction keywords. */
  shownKeywords: string[]
  shownExtraKeywords: string[]
  factionKeywords: string[]
  /** Faction keywords that an Enhancement put on the card. */
  factionGranted: string[]
  /** Faction keywords that only some members of an attached unit have, with the names of those members. */
  factionKeywordMembers: { keyword: string; members: string[] }[]
  /** Keywords that only some models carry. */
  modelKeywords: ModelKeyword[]
  grantedKeywords: WeaponKeywordGrant[]
  grantedAbilities: GrantedAbility[]
  battlegear: BattlegearItem[]
  modelLoadouts: ModelLoadout[]
  coreStratagems: Stratagem[]
  detStratagems: Stratagem[]
}
