/**
 * The records of the Horus Heresy data pack. They never change once the pack is read, so anything derived from a record
 * can be cached by the record itself. Texts are English and are the keys of the game-content translation;
 * characteristics are texts exactly as printed. Optional fields are left out of the pack if they say nothing: no nulls,
 * no empty lists.
 */
export interface HH3Data {
  id: 'hh3'
  schemaVersion?: number
  /** The army lists. The one with the id "legiones-astartes" is shared by the Legions. */
  factions: HH3Faction[]
  /** The texts of the special rules and traits of weapons. */
  weaponRules?: HH3WeaponRule[]
  forceSystem?: HH3ForceSystem
  battle?: HH3BattleRules
}

export const HH3_ALLEGIANCES = ['loyalist', 'traitor'] as const
export type HH3Allegiance = (typeof HH3_ALLEGIANCES)[number]

export const HH3_RITE_PACKAGES = ['astartes', 'hereticus'] as const
export type HH3RitePackage = (typeof HH3_RITE_PACKAGES)[number]

export interface HH3Faction {
  id: string
  name: string
  units: HH3Unit[]
}

export interface HH3WeaponRule {
  name: string
  kind: 'special' | 'trait'
  text: string
}

/* ---- Units ---- */

/** The fields that units and their sub-units have in common. */
export interface HH3UnitOrSubUnit {
  name: string
  /** The cost of the unit itself, before its models are added. */
  points?: number
  models: HH3Model[]
  /** Groups of models that share a minimum and a maximum. */
  modelPools?: HH3ModelPool[]
  subUnits?: HH3SubUnit[]
  /** Keep their order: stored picks refer to an upgrade's option group by the upgrade's index. */
  upgrades?: HH3Upgrade[]
}

export interface HH3Unit extends HH3UnitOrSubUnit {
  /** Unique in its army list, and the same in every version of the pack, since stored forces refer to units by it. */
  id: string
  /**
   * The roles of the slots that the unit may fill. With "Prime Troops", it may also fill "Troops" slots, even if
   * "Troops" isn't listed.
   */
  roles: string[]
  /** The options that some roles need, by role: the unit only has the role while it takes that option. */
  rolesByOption?: Record<string, string>
  /** The unit may only fill slots with a restriction that admits it. */
  restrictedOnly?: true
  allegiance?: HH3Allegiance
  maxPerArmy?: number
  /** A unit that must be in the army, by name. */
  armyRequires?: string
  /** Only armies with this provenance can take the unit. */
  subFactionGate?: string
  /** The Legion of a unit of the Shattered Legions. A force that has chosen other Legions can't take the unit. */
  oathGate?: string
  rules: HH3Rule[]
  conditionalRules?: HH3ConditionalRule[]
}

export interface HH3SubUnit extends HH3UnitOrSubUnit {
  id?: string
  /** The minimum number of copies of this sub-unit. Each copy starts at its minimum number of models. */
  min?: number
  max?: number
  rules?: HH3Rule[]
}

export interface HH3Rule {
  /** May end in a value: "Officer of the Line (2)". */
  name: string
  description?: string
  /** "trait" for a faction trait, such as "[Legiones Astartes]". */
  kind?: string
  /** Names of the models that have the rule, if not all models of the unit do. */
  models?: string[]
}

export interface HH3ConditionalRule extends HH3Rule {
  when: HH3RuleWhen
  /** The unit loses the rule if the condition holds, instead of gaining it. */
  hides?: true
}

/**
 * A condition for a unit's rule or for a change to a model, for example that the army has sworn an oath. Only one field
 * is set, except that `choice` goes with `oath`, and `without` with `provenance`.
 */
export interface HH3RuleWhen {
  any?: HH3RuleWhen[]
  all?: HH3RuleWhen[]
  not?: HH3RuleWhen
  oath?: string
  choice?: string
  /** The sub-faction that the army must have chosen. */
  provenance?: string
  /** Names of options and upgrades. A unit that has one of them doesn't meet the condition. */
  without?: string[]
  /** Holds if the army has a unit with this text in its name, in a detachment of the same legion. */
  armyUnit?: string
  /** Holds if the name of the unit's detachment contains this text. */
  detachment?: string
  /** The id of the force's main army list. */
  primary?: string
  advantage?: string
  /** Holds if the unit has an option, upgrade or model of this name. */
  option?: string
  /** A condition that the app can't check: it never holds, but its text is shown. */
  raw?: string
}

export type HH3Characteristics = Record<string, string>

export interface HH3Model {
  /** Unique in its unit or sub-unit. */
  name: string
  min?: number
  max?: number
  /** Limits that the unit sets, besides the model's own. */
  unitMin?: number
  unitMax?: number
  points?: number
  /** M, WS, BS, S, T, W, I, A, LD, CL, WP, IN, SAV, INV, and Type: "Infantry (Sergeant, Heavy)". */
  statline?: HH3Characteristics
  variants?: { label: string; statline: HH3Characteristics }[]
  /** In place of a statline: M, BS, "Front Armour", "Side Armour", "Rear Armour", HP, Type and what else is printed. */
  vehicle?: HH3Characteristics
  /** Characteristics of the gun on a carriage. */
  gun?: HH3Characteristics
  /** The profiles of a model that consists of several parts. */
  blocks?: { label: string; cells: HH3Characteristics }[]
  /** Crews that the model may take, each with the profiles that the model's parts then have. */
  crews?: { label: string; blocks: NonNullable<HH3Model['blocks']> }[]
  /** How the model changes under certain conditions, such as a provenance or a trait. */
  changes?: { when: HH3RuleWhen; statMods: HH3StatMod[] }[]
  fixedWeapons?: HH3Weapon[]
  /**
   * Groups of weapons and wargear that the model can take. Keep their order: stored picks refer to a group by its
   * index.
   */
  weaponGroups?: HH3OptionGroup[]
}

export interface HH3ModelPool {
  /**
   * Names of the models that share the limits below. If their own minimums don't add up to `min`, the unit starts with
   * more of the first model.
   */
  models: string[]
  min?: number
  max?: number
  /** The pool can have one model for each model of this name, such as one beast for each handler. Replaces `max`. */
  perModelOf?: string
  sizeCaps?: HH3SizeCap[]
}

/**
 * How many models of one kind are allowed in a pool (a group of models that share limits): `base`, and more in a larger
 * pool.
 */
export interface HH3SizeCap {
  model: string
  base?: number
  /** Number of models in the pool that allow one more of `model`: with 5, one for every 5 models. */
  every?: number
  /**
   * Once the pool has this many models in total, it may include one more of `model` than `base` says. Not used with
   * `every`.
   */
  atLeast?: number
}

/* ---- Wargear ---- */

export interface HH3Weapon {
  name: string
  /** Empty for wargear without a profile. */
  modes: HH3WeaponMode[]
  wargearText?: string
  /** The unit doesn't have this weapon if the Primarch of this name is in the army. */
  notBeside?: string
}

export interface HH3WeaponMode {
  mode?: string
  kind: 'melee' | 'ranged'
  /** Range. */
  r?: string
  /** Firepower. */
  fp?: string
  /** Ranged strength. */
  rs?: string
  /** Initiative, attack and strength modifiers. */
  im?: string
  am?: string
  sm?: string
  ap?: string
  d?: string
  /** Special rules, as printed: "Breaching (5+), Heavy (D)". */
  special?: string
  traits?: string
}

/** The conditions under which a group, an option or an upgrade is offered at all. */
export interface HH3OfferConditions {
  /** The condition couldn't be parsed, so the item is never offered. */
  gateUnresolved?: true
  /** Ids of the army lists that can take the item. */
  legionGate?: string[]
  /**
   * Legions that have the item in their armouries. An army whose oath opens one of these armouries can take the item,
   * whatever `legionGate` says.
   */
  panoplyGate?: string[]
  /** An army that uses a Legion's armoury because of an oath can't take this item. Survivors of the Legion can. */
  survivorsOnly?: true
  oathGate?: string
  /** The allegiance that the army must have. */
  allegianceGate?: HH3Allegiance
  /** A provenance that the army must have. */
  subFactionGate?: string
  subTypeGate?: string[]
  modelTypeGate?: string[]
  /** The item isn't offered if the Primarch of this name is in the army. */
  notBeside?: string
}

export interface HH3OptionGroup extends HH3OfferConditions {
  name: string
  options: HH3Option[]
  /** The item that each bearer carries until it takes something else from the group; usually one of the `options`. */
  default?: string
  /** How many picks each bearer must or may make. A group with a `max` of 0 is never offered. */
  min?: number
  max?: number
  /**
   * A bearer may take any number of the options, but each only once. With `unitPer`, options can be repeated. Has no
   * effect if `max` is set.
   */
  open?: true
  kind?: 'one'
  unitMax?: number
  /** The unit may make `unitPerAdd` picks (1 by default) for every `unitPer` models. */
  unitPer?: number
  unitPerAdd?: number
  /** Groups of one model with the same `exchangeSlot` exchange the same item. */
  exchangeSlot?: string
  exchangeOwner?: true
  /** The other weapon of a pair, which the model keeps when a pick replaces one of them. */
  leaves?: HH3Weapon
  /** Options or groups whose picks close this group, by name. */
  zeroedBy?: string[]
  /** Names of options in other groups. Each pick of such an option allows the given number of picks in this group. */
  capFromPicks?: Record<string, number>
  requiresOption?: string
  /**
   * Items that each bearer carries from the start, and how many of each. Any pick from the group replaces them all,
   * unless `keep` is "always".
   */
  printedKit?: { keep?: 'always'; items: Record<string, number> }
}

export interface HH3Option extends HH3OfferConditions {
  /** Unique in its group. */
  name: string
  points?: number
  /** The price is charged for every model of the unit. */
  perModel?: true
  max?: number
  unitMax?: number
  unitPer?: number
  unitPerAdd?: number
  /** Options with the same key share a cap across the unit. Players see the part before "#" as the cap's name. */
  capKey?: string
  capMax?: number
  capPer?: number
  capPerAdd?: number
  zeroedBy?: string[]
  weapon?: HH3Weapon
  wargearText?: string
  /** A unit that must be in the army: its name, or a part of it. */
  armyRequires?: string
}

export interface HH3Upgrade extends HH3OfferConditions {
  /** Unique in its unit. */
  name: string
  points?: number
  perModel?: true
  /** The price is charged for every model of this name. */
  perModelOf?: string
  /** Only one unit in each detachment can take the upgrade. */
  oncePerDetachment?: true
  /** Always carried. */
  fixed?: true
  weapon?: HH3Weapon
  group?: HH3OptionGroup
  /** Hashes of the upgrade's former names, as made by `nameHash`. */
  was?: string[]
  unresolved?: true
}

/* ---- Detachments and what an army chooses ---- */

export interface HH3ForceSystem {
  detachments: HH3DetachmentDef[]
  primeAdvantages: HH3PrimeAdvantage[]
  subFactions?: HH3SubFactionSystem[]
  oaths?: HH3OathSystem[]
}

export type HH3DetachmentKind = 'primary' | 'warlord' | 'auxiliary' | 'apex' | 'allied' | 'lord-of-war'

export interface HH3DetachmentDef {
  id: string
  name: string
  kind: HH3DetachmentKind
  slots: HH3SlotDef[]
  auxCost?: number
  apexCost?: number
  /** How many an army may have. If absent, each unit that unlocks the detachment allows one. */
  maxPerArmy?: number
  gate?: HH3AllowedArmies
  gateUnresolved?: true
  riteGate?: HH3RitePackage
  /** Only for armies of this allegiance. */
  allegiance?: HH3Allegiance
  /** Only offered if something unlocks it by its name. */
  disabledByDefault?: true
  /** An auxiliary detachment that doesn't have to be earned. */
  free?: true
  /** Roles or rules of units: the army may have this detachment once for each unit with one of them. */
  requiresRole?: string[]
  /**
   * Roles, rules or names of units: if the army has a unit with one of them, it may have this detachment any number of
   * times.
   */
  requiresAny?: string[]
  /** Name of another detachment. The army can't have more of this one than of the other. */
  forEach?: string
  earnsNoCredits?: true
  /**
   * Whether the detachment's units count towards the points cap for Warlord and Lords of War. By default, those of a
   * Lord of War detachment do.
   */
  lowPool?: boolean
  /** Lords of War in this detachment count towards the points cap for Warlord and Lords of War. */
  countsLords?: true
  requiredWarlord?: string
  /** The army list whose sub-factions the detachment chooses from, if not its own army's. */
  subFactionsOf?: string
  /** An army that hires Lords of War from another army list can add this detachment of that list to accompany them. */
  followsLords?: true
  /** Only for the main army: allies can't have the detachment, not even if it belongs to their own Legion. */
  neverAllied?: true
  /** If the detachment belongs to the Mechanicum, all its units must have the same Faction Trait. */
  sharesTrait?: true
  /** What each unit in the detachment must have, such as a certain prime advantage. */
  demands?: HH3UnitRequirements
  /** The only prime advantage that units in this detachment can have. */
  onlyAdvantage?: string
  /** All its units must have the same prime advantage, one that only this detachment offers. */
  ownAdvantage?: true
  /** The kind of missions in which the detachment can be used, such as "Leviathan". */
  missions?: string
  /** Rules for the whole army if this is its primary detachment. */
  terms?: HH3ArmyWideRules
}

/** The rules of a primary detachment that apply to the whole army. */
export interface HH3ArmyWideRules {
  /** The rules in words, including what the fields below don't cover. */
  effect: string
  /** The only other detachments that the army can have, by id, and how many of each; 0 for any number. */
  beside: Record<string, number>
  /** Prime advantages may only add slots of these roles to a detachment. */
  addedRoles?: string[]
  /** The sub-type that a Lord of War must have to be allowed in the army. */
  lordsOf?: string
  /** A rule that at least one unit of the army must have. */
  needs?: string
  /**
   * A rule that units need to be allowed in the army.
   * `subTypes`: only units with one of these sub-types need it.
   * `unlessType`: units of this type don't need it.
   */
  onlyWith?: { rule: string; subTypes?: string[]; unlessType?: string }
  /** The army can't have units that never move. */
  mobile?: true
  /** Names of units that the army can't have. */
  never?: string[]
  rules?: HH3GrantedRule[]
}

/** A rule that the detachment gives to units that meet all of these conditions. */
export interface HH3GrantedRule extends HH3Rule {
  modelType?: string
  /** The roles of the slots that the units fill. */
  roles?: string[]
  /** If set, only units in the primary detachment that have this other rule gain the rule. */
  withRule?: string
}

export interface HH3UnitRequirements {
  /** If set, only units in slots of this role have to meet the detachment's demands. */
  role?: string
  advantage?: string
  /** A rule that the unit must have, printed or chosen. */
  rule?: string
  model?: string
}

export interface HH3AllowedArmies {
  legion?: string
  astartes?: true
  notArmies?: string[]
}

export interface HH3SlotDef {
  /** "Command", or with a restriction: "Armour - Predator or Vindicator Only". */
  role: string
  max: number
  prime?: true
  /** Treat `max` as 0: the detachment doesn't offer these slots. */
  gated?: true
  /** Which units may fill the slot, such as "Predator or Vindicator Only". Used instead of a restriction in `role`. */
  restriction?: string
  /** Ids of the army lists that the slot's unit may come from, instead of the detachment's. */
  fillFactions?: string[]
  /**
   * Multiplies `max` by a number of units.
   * `roles`: the detachment's units in slots of these roles.
   * `unitsBut`: all units of the army without a model of this type.
   */
  per?: { roles: string[] } | { unitsBut: string }
  /**
   * Units that may fill the slot whatever their role: those in `alsoFor`, if the army belongs to that Legion, or those
   * that take an option in `orWith`.
   */
  alsoFor?: { legion: string; units: string[] }
  orWith?: string[]
  /** Units of this role may also fill the slot. */
  orRole?: string
}

export interface HH3PrimeAdvantage {
  name: string
  description?: string
  /** Text of the rule that the unit gains. The rule has the advantage's name. */
  ruleText?: string
  /** Further rules that the unit gains. */
  grants?: HH3Rule[]
  statMods?: HH3StatMod[]
  unlocksDetachment?: string
  grantsSlots?: { count: number; role: string; factionOnly?: string; subTypeOnly?: string }
  grantsSlotChoice?: HH3SlotChoice
  /** What a unit gains if it fills a slot that the advantage has added. */
  seated?: { statMods?: HH3StatMod[]; grants?: HH3Rule[] }
  grantsWeaponSwap?: HH3WeaponSwap
  grantsWargear?: string[]
  primaryOnly?: true
  subFactionGate?: string
  legionGate?: string[]
  allegiance?: HH3Allegiance
  slotRole?: string
  /** Names of the only units that can have this prime advantage. */
  unitGate?: string[]
  modelTypeGate?: string[]
  allModelTypeGate?: string
  singleModel?: true
  modelTypeBan?: string[]
  subTypeGate?: string
  subTypeBan?: string
  ruleGate?: string
  optionGate?: string
  oathBan?: string
  oathGate?: string
  /** Another advantage that can't be in the same detachment. */
  neverBeside?: string
  /** Only offered in the detachment of this name. */
  detachmentGate?: string
  oncePerDetachment?: true
  oncePerArmy?: true
  /**
   * Only one unit of the army can have the advantage, plus one for each unit with the rule `moreFor`. With the
   * sub-faction `anyUnder`, any number can.
   */
  onceBut?: { anyUnder?: string; moreFor?: string }
}

/**
 * A change to a characteristic or to the type of models. In a prime advantage, `scope` says which models: "all",
 * "sergeant", "command", or else only the first one.
 */
export interface HH3StatMod {
  stat: string
  scope?: string
  set?: string
  add?: number
  min?: number
  max?: number
  /** A sub-type that is added to the model's type. */
  gains?: string
  loses?: string
  /** The new main type, which comes before the sub-types. */
  becomes?: string
  /** The change only applies to models of this main type, and not to those with the sub-type `notOf`. */
  of?: string
  notOf?: string
}

export interface HH3SlotChoice {
  count: number
  excludeRoles: readonly string[]
  fillFactions?: string[]
  /** Names of the only units that may fill the slots that the advantage adds. */
  units?: string[]
  /**
   * In a force of the Shattered Legions, only units of the same Legion as the unit with the advantage may fill the
   * slots.
   */
  ofSurvivors?: true
  noUnique?: true
}

export interface HH3WeaponSwap {
  from: string
  /** The weapon that a unit gives up if it doesn't have `from`. */
  elseFrom?: string
  alsoFrom?: readonly string[]
  to: readonly string[]
  optional?: true
  /**
   * Prices of the new weapons in `to`, by name. They must match `WEAPON_SWAPS` in `advantageKit.ts`, whose prices are
   * charged.
   */
  points?: Readonly<Record<string, number>>
  /** While a unit has the prime advantage, its models' own options for exchanging the weapon `from` aren't offered. */
  inPlaceOfUsual?: true
}

export interface HH3SubFactionSystem {
  faction: string
  label: string
  note?: string
  /** The trait that datasheets show until a sub-faction is chosen. */
  placeholder: string
  /** Name of a unit. An army that includes it may choose two sub-factions. */
  secondWith?: string
  options: {
    name: string
    effect: string
    /** Only for armies of this allegiance. */
    allegiance?: HH3Allegiance
    unlocksDetachment?: string
    /** The name of a detachment. Whatever unlocks it unlocks two copies, each at half the cost. */
    doublesDetachment?: string
    /**
     * Solar Auxilia armies with this sub-faction can't choose a designation, which would swap one of their reactions.
     */
    undesignated?: true
  }[]
}

export interface HH3OathSystem {
  faction: string
  label: string
  note?: string
  /** How many oaths every contingent has to choose. */
  min?: number
  max?: number
  /** How many oaths an allied contingent may swear; 1 by default. */
  alliedMax?: number
  options: HH3Oath[]
}

export interface HH3Oath {
  name: string
  display?: string
  effect: string
  /** The player must choose one of these for the oath. */
  choices?: string[]
  excludes?: string[]
  /** The player must also name the Legion whose armoury the warband kept: "XVI – Sons of Horus". */
  needsLegion?: true
  legions?: string[]
  bansChoices?: string[]
  onlyChoices?: string[]
  slotSwap?: { from: string; to: string; kinds: HH3DetachmentKind[] }
  unitLock?: { role: string; units: string[] }
  /** All slots become prime, but this is the only prime advantage that their units can have. */
  onlyAdvantage?: string
}

/* ---- Battle ---- */

export interface HH3BattleRules {
  allotment?: { base: number; sizeBonus: { upTo?: number | null; bonus: number }[] }
  reactions?: HH3Reaction[]
  tacticas?: HH3Tactica[]
  missions?: HH3Mission[]
  secondaries?: Partial<Record<HH3SecondaryKey, string>>
  scoring?: { suddenDeath?: string }
  challenge?: {
    coreGambits?: { name: string; effect: string }[]
    rules?: { focus?: string; resolutionPoints?: string; panic?: string }
  }
  gambits?: HH3GambitRecord[]
  psychic?: HH3PsychicPower[]
  psychicRules?: {
    /** `roll`: "1 or 6", "2-5" or "3". */
    perilsTable?: { roll: string; name?: string; effect?: string }[]
    rules?: { oncePerTurn?: string; perils?: string }
  }
  cybertheurgy?: { rites?: { name: string; pinName?: string; effect: string }[] }
  vehicle?: HH3VehicleRules
  legionStates?: HH3LegionStateRecord[]
  statuses?: { list?: { name: string; effect: string }[] }
}

export interface HH3LegionStateRecord {
  id: string
  legion: string
  name: string
  effect: string
  /** Name of a rule. If a unit has it, all units of its legion can enter this legion state, whatever their rite. */
  broughtBy?: string
}

/**
 * A phase and a step of the turn, each "any" if it doesn't matter. Before the first turn, the phase is "setup" and the
 * step "deploy".
 */
export interface HH3Window {
  phase: string
  subPhase: string
}

export interface HH3Reaction {
  name: string
  /**
   * "faction" if only certain armies or units have the reaction. Reactions of the kinds "core" and "advanced" are for
   * all.
   */
  kind: string
  cost: number
  oncePerBattle?: boolean
  window: HH3Window
  altWindow?: HH3Window
  trigger: string
  effect: string
  costOnPass?: boolean
  flyerAllowed?: boolean
  legionGate?: string[]
  /** Name of what grants the reaction: a unit, a rule, an option, or an advantage followed by " prime advantage". */
  source?: string
  sourceUnits?: string[]
  /** What allows units in `sourceUnits` to make the reaction: a rule, a type, or something that they carry. */
  carriedBy?: string[]
  discipline?: string
  allegiance?: HH3Allegiance
  designation?: string
  /** The reaction that units of `legionGate` give up for this one. */
  inPlaceOf?: string
  subFactionGate?: string
  /** A unit that reacts needs one of these types, traits or rules. */
  modelGate?: string[]
  /** Types, traits or rules that no model of the unit may have. */
  modelBan?: string[]
  zoneMortalis?: boolean
}

export interface HH3Tactica {
  legion: string
  variant: HH3RitePackage
  advancedReaction?: string
  gambit?: string
  rules: { name: string; effect?: string; state?: string }[]
}

export type HH3SecondaryKey = 'slayTheWarlord' | 'giantKiller' | 'firstStrike' | 'lastManStanding'

export interface HH3Mission {
  id: string
  name: string
  /** The D6 rolls that pick this mission: "2" or "1-2". */
  die?: string
  objectives: { count: number; value: number }[]
  specialRules?: string[]
  secondaries: Partial<Record<HH3SecondaryKey, number>>
}

export interface HH3GambitRecord {
  name: string
  effect: string
  unit?: string
  legion?: string
  discipline?: string
}

export interface HH3PsychicPower {
  name: string
  discipline: string
  allegiance?: HH3Allegiance
  /** "curse"; absent for a blessing. */
  kind?: string
  window?: HH3Window
  effect: string
}

export interface HH3VehicleRules {
  damageTable?: { roll: string; name: string; status: string }[]
  rules?: {
    penetrating?: string
    apTest?: string
    glancing?: string
    heavyException?: string
    duplicate?: string
  }
  /** The rules of each sub-type. The key for "super-heavy" is "superHeavy". */
  subTypes?: Record<string, string>
  transport?: { embark?: string; emergency?: string; destroyed?: string }
  flyerAssignments?: { id: string; name: string; effect: string }[]
  aerialReserves?: {
    cadence?: string
    extendedAirspaceTurn?: number
    extendedAirspace?: string
    firstTn: number
    tnStep: number
    tnMax: number
  }
}
