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
  battle?: HH3Battle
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
export interface HH3UnitBody {
  name: string
  /** The cost of the unit itself, before its models are added. */
  points?: number
  models: HH3Model[]
  /** Models that share one size between them. */
  modelPools?: HH3ModelPool[]
  subUnits?: HH3SubUnit[]
  /** Group keys contain the upgrade's index, so removing one changes the keys of all that follow. */
  upgrades?: HH3Upgrade[]
}

export interface HH3Unit extends HH3UnitBody {
  /** Unique in its army list, and the same in every edition of the pack: stored forces name units by it. */
  id: string
  /** "Prime Troops" also counts as "Troops". */
  roles: string[]
  /** The options that some roles need, by role: the unit only has the role while it takes that option. */
  rolesByOption?: Record<string, string>
  /** It only fills slots whose restriction admits it. */
  restrictedOnly?: true
  allegiance?: HH3Allegiance
  maxPerArmy?: number
  /** A unit that must be in the army, by name. */
  armyRequires?: string
  /** Only an army with this provenance can take it. */
  subFactionGate?: string
  /** The unit's Legion, if it is a survivor: closed to a force that has chosen other Legions. */
  oathGate?: string
  rules: HH3Rule[]
  conditionalRules?: HH3ConditionalRule[]
}

export interface HH3SubUnit extends HH3UnitBody {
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
  /** "trait" marks a faction trait. "[Legiones Astartes]" opens the shared list to its army. */
  kind?: string
  /** The only models of the unit that have it, by name. */
  models?: string[]
}

export interface HH3ConditionalRule extends HH3Rule {
  when: HH3RuleWhen
  /** The unit loses the rule if the condition holds, instead of gaining it. */
  hides?: true
}

/** Only one of these is set, except that `choice` goes with `oath`, and `without` with `provenance`. */
export interface HH3RuleWhen {
  any?: HH3RuleWhen[]
  all?: HH3RuleWhen[]
  not?: HH3RuleWhen
  oath?: string
  choice?: string
  /** The chosen sub-faction. */
  provenance?: string
  /** Options and upgrades that exclude the unit from its provenance. */
  without?: string[]
  /** The name of a unit, or a part of it. */
  armyUnit?: string
  /** The name of a detachment, or a part of it. */
  detachment?: string
  /** The army's own list, by id. */
  primary?: string
  advantage?: string
  /** An option, an upgrade or a model of the unit. */
  option?: string
  /** A condition that the app can't check: it never holds, but its text is shown. */
  raw?: string
}

export type HH3Cells = Record<string, string>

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
  statline?: HH3Cells
  variants?: { label: string; statline: HH3Cells }[]
  /** In place of a statline: M, BS, "Front Armour", "Side Armour", "Rear Armour", HP, Type and what else is printed. */
  vehicle?: HH3Cells
  /** Characteristics of the gun on a carriage. */
  gun?: HH3Cells
  /** The parts of a model that consists of several. */
  blocks?: { label: string; cells: HH3Cells }[]
  /** Crews that the model may take, with its parts as they are under each. */
  crews?: { label: string; blocks: NonNullable<HH3Model['blocks']> }[]
  /** How the model changes under certain conditions, such as a provenance or a trait. */
  changes?: { when: HH3RuleWhen; statMods: HH3StatMod[] }[]
  fixedWeapons?: HH3Weapon[]
  /** Keys of stored picks contain the group's index. */
  weaponGroups?: HH3OptionGroup[]
}

export interface HH3ModelPool {
  /** Their names. If the pool is below its minimum, more of the first one are added. */
  models: string[]
  min?: number
  max?: number
  /** The pool can have as many models as there are of this one. Used instead of `max`. */
  perModelOf?: string
  sizeCaps?: HH3SizeCap[]
}

/** How many of one model a pool may hold: `base`, and more as the pool grows. */
export interface HH3SizeCap {
  model: string
  base?: number
  /** One more per this many models in the pool: with 5, one for every 5 models. */
  every?: number
  /** One more if the pool has at least this many models. Not used with `every`. */
  atLeast?: number
}

/* ---- Wargear ---- */

export interface HH3Weapon {
  name: string
  /** Empty for wargear without a profile. */
  modes: HH3WeaponMode[]
  wargearText?: string
  /** The Primarch beside whom the unit doesn't have it, by name. */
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
export interface HH3Gates {
  /** Its condition couldn't be read: it is never open. */
  gateUnresolved?: true
  /** Ids of army lists. */
  legionGate?: string[]
  /**
   * Together with `legionGate`: also open to other armies that use the armoury of one of these Legions. Shattered
   * Legions need survivors of one of them.
   */
  panoplyGate?: string[]
  /**
   * Not opened by a warband's oath, which only covers what replaces the warband's own wargear. Survivors of the Legion
   * still have it.
   */
  survivorsOnly?: true
  oathGate?: string
  /** The allegiance that the army must have. */
  allegianceGate?: HH3Allegiance
  /** A provenance that the army must have. */
  subFactionGate?: string
  subTypeGate?: string[]
  modelTypeGate?: string[]
  /** The Primarch beside whom it is closed, by name. */
  notBeside?: string
}

export interface HH3OptionGroup extends HH3Gates {
  name: string
  options: HH3Option[]
  /** What each bearer carries until it takes something else; mostly one of the options. */
  default?: string
  /** How many picks each bearer must or may make. A group with a `max` of 0 is never offered. */
  min?: number
  max?: number
  /**
   * Without `max`: each bearer may take every option once, in any combination. If `unitPer` is set, only that limits
   * them.
   */
  open?: true
  kind?: 'one'
  unitMax?: number
  /** `unitPerAdd` (1) picks for every `unitPer` models of the unit. */
  unitPer?: number
  unitPerAdd?: number
  /** Groups of one model with the same text exchange the same item. */
  exchangeSlot?: string
  exchangeOwner?: true
  /** The other weapon of a pair, which the model keeps when a pick replaces one of them. */
  leaves?: HH3Weapon
  /** Options or groups whose picks close this group, by name. */
  zeroedBy?: string[]
  /** Other picks on which the group's cap depends: how many picks each pick of these options allows. */
  capFromPicks?: Record<string, number>
  requiresOption?: string
  /** What each bearer carries without picking it; with "always", also in addition to picks. */
  printedKit?: { keep?: 'always'; items: Record<string, number> }
}

export interface HH3Option extends HH3Gates {
  /** Unique in its group. */
  name: string
  points?: number
  /** The price counts for every model of the unit. */
  perModel?: true
  max?: number
  unitMax?: number
  unitPer?: number
  unitPerAdd?: number
  /** Options with the same key share a cap across the unit. The part before "#" is shown. */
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

export interface HH3Upgrade extends HH3Gates {
  /** Unique in its unit. */
  name: string
  points?: number
  perModel?: true
  /** The price counts for the models of this name alone. */
  perModelOf?: string
  /** Only one unit of each detachment can take it. */
  oncePerDetachment?: true
  /** Always carried. */
  fixed?: true
  weapon?: HH3Weapon
  group?: HH3OptionGroup
  /** Its former names, as `nameHash` writes them. */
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
  gate?: HH3DetachmentGate
  gateUnresolved?: true
  riteGate?: HH3RitePackage
  /** Only for armies of this allegiance. */
  allegiance?: HH3Allegiance
  /** Only offered if something unlocks it by its name. */
  disabledByDefault?: true
  /** An auxiliary detachment that doesn't have to be earned. */
  free?: true
  /** Roles or rules: each unit with one of them unlocks one copy. */
  requiresRole?: string[]
  /** Roles, rules or names of units: a single unit with one of them unlocks any number of copies. */
  requiresAny?: string[]
  /** An unlocked detachment may be taken once for each detachment of this name. */
  forEach?: string
  earnsNoCredits?: true
  /** Whether it counts towards the points for Warlord and Lords of War; by default a Lord of War detachment does. */
  lowPool?: boolean
  /** Its Lords of War count towards the points for Warlord and Lords of War. */
  countsLords?: true
  requiredWarlord?: string
  /** The army list whose sub-factions it chooses from, in place of its army's. */
  subFactionsOf?: string
  /** Comes with Lords of War, even if another army has hired them. */
  followsLords?: true
  /** Only for the main army: a Legion's own detachments are closed to it when it is an ally. */
  neverAllied?: true
  /** If the detachment belongs to the Mechanicum, all its units must have the same Faction Trait. */
  sharesTrait?: true
  /** What each of its units must have. */
  demands?: HH3Demands
  /** The one prime advantage that its units can have. */
  onlyAdvantage?: string
  /** All its units have the same prime advantage, which only this detachment offers. */
  ownAdvantage?: true
  /** The missions in which it can be used. */
  missions?: string
  /** Only for a primary detachment that an army may choose in place of the usual one. */
  terms?: HH3ArmyTerms
}

/** The rules of a primary detachment that apply to the whole army. */
export interface HH3ArmyTerms {
  /** The rules in words, including what the fields below don't cover. */
  effect: string
  /** The only detachments that can be taken with it, by id, and how many of each; 0 for any number. */
  beside: Record<string, number>
  /** Prime advantages may only add slots of these roles to a detachment. */
  addedRoles?: string[]
  /** The sub-type that every Lord of War needs. */
  lordsOf?: string
  /** A rule that some unit of the army needs. */
  needs?: string
  /** A rule that some units need: those with one of `subTypes`, or those with models that aren't of `unlessType`. */
  onlyWith?: { rule: string; subTypes?: string[]; unlessType?: string }
  /** Units that never move aren't allowed. */
  mobile?: true
  /** Names of other units that the army can't have. */
  never?: string[]
  rules?: HH3TermsRule[]
}

/** A rule that the detachment gives to units that meet all of these conditions. */
export interface HH3TermsRule extends HH3Rule {
  modelType?: string
  /** The roles of the slots that the units fill. */
  roles?: string[]
  /** Only in the primary detachment itself, for units that have this rule. */
  withRule?: string
}

export interface HH3Demands {
  /** Asked only of units of this role. */
  role?: string
  advantage?: string
  /** A rule that the unit must have, printed or chosen. */
  rule?: string
  model?: string
}

export interface HH3DetachmentGate {
  legion?: string
  astartes?: true
  notArmies?: string[]
}

export interface HH3SlotDef {
  /** "Command", or with a restriction: "Armour - Predator or Vindicator Only". */
  role: string
  max: number
  prime?: true
  /** This line gives no slot. */
  gated?: true
  /** Replaces the restriction in `role`. */
  restriction?: string
  /** Ids of the army lists it draws from, in place of the detachment's. */
  fillFactions?: string[]
  /**
   * The line gives `max` slots for each filled slot of these roles, or for each unit of the army without a model of
   * this type.
   */
  per?: { roles: string[] } | { unitsBut: string }
  /** Units that may fill it whatever their role: by name for one army list, or while they take one of these options. */
  alsoFor?: { legion: string; units: string[] }
  orWith?: string[]
  /** Units of this role may also fill it. */
  orRole?: string
}

export interface HH3PrimeAdvantage {
  name: string
  description?: string
  /** Text of the rule that the unit gains. The rule has the advantage's name. */
  ruleText?: string
  /** Further rules that it gains. */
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
  /** Names of units. */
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
  /** Once for the army, but any number under a sub-faction, or one more for each unit with a trait. */
  onceBut?: { anyUnder?: string; moreFor?: string }
}

/** Applied in order to the models in its scope: all, sergeants, command models, or else the first model. */
export interface HH3StatMod {
  stat: string
  scope?: string
  set?: string
  add?: number
  min?: number
  max?: number
  /** A sub-type added to its Type. */
  gains?: string
  loses?: string
  /** The new main type, which comes before the sub-types. */
  becomes?: string
  /** Only for models of the type `of`, and not for those of the sub-type `notOf`. */
  of?: string
  notOf?: string
}

export interface HH3SlotChoice {
  count: number
  excludeRoles: readonly string[]
  fillFactions?: string[]
  /** Names of units. */
  units?: string[]
  /** Only units of Legions whose survivors fight in the force. */
  ofSurvivors?: true
  noUnique?: true
}

export interface HH3WeaponSwap {
  from: string
  /** What a unit gives up instead if it doesn't have that weapon. */
  elseFrom?: string
  alsoFrom?: readonly string[]
  to: readonly string[]
  optional?: true
  /** Must be the same as the prices in `WEAPON_SWAPS`, which are the ones charged. */
  points?: Readonly<Record<string, number>>
  /** It replaces the model's own exchange of that weapon. */
  inPlaceOfUsual?: true
}

export interface HH3SubFactionSystem {
  faction: string
  label: string
  note?: string
  /** The trait that units print until a sub-faction is chosen. */
  placeholder: string
  /** An army with this unit may choose two sub-factions. */
  secondWith?: string
  options: {
    name: string
    effect: string
    /** Only for armies of this allegiance. */
    allegiance?: HH3Allegiance
    unlocksDetachment?: string
    /** Whoever unlocks this detachment unlocks two of it, at half the cost each. */
    doublesDetachment?: string
    /** Its armies have no designation. */
    undesignated?: true
  }[]
}

export interface HH3OathSystem {
  faction: string
  label: string
  note?: string
  /** How many of them every contingent has to choose. */
  min?: number
  max?: number
  /** The `max` of an allied contingent; 1 by default. */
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
  /** All slots are prime, but only for this advantage. */
  onlyAdvantage?: string
}

/* ---- Battle ---- */

export interface HH3Battle {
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
  /** A unit with this rule lets all units of its legion enter the state, whatever their rite. */
  broughtBy?: string
}

/** A phase and a step of the turn, each possibly "any"; "setup" and "deploy" before the first turn. */
export interface HH3Window {
  phase: string
  subPhase: string
}

export interface HH3Reaction {
  name: string
  /** "faction": only for armies and units that something grants it; "core" and others: for all. */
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
  /** The name of a unit, or of an advantage followed by " prime advantage". */
  source?: string
  sourceUnits?: string[]
  /** What allows units in `sourceUnits` to make it: a rule, a type, or something that they carry. */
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
  /** "2" or "1-2" on a die. */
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
  /** "curse", or else a blessing. */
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
  /** By sub-type; "superHeavy" for "super-heavy". */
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
