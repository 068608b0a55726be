const VOWS = ['Alacrity', 'Belligerence', 'Dominion', 'Execution', 'Obeisance', 'Resolve', 'Slaying']

/** How many units of an army may have each of these rules. */
export const RULE_ARMY_CAPS: readonly { rule: string; cap: number }[] = [
  { rule: 'Consul-Delegatus', cap: 1 },
  ...VOWS.map((vow) => ({ rule: `Vow of ${vow}`, cap: 1 })),
]

/** A unit with this rule in a Command slot earns a credit for an Apex detachment. */
export const CONSUL_DELEGATUS = 'Consul-Delegatus'

/** Rules that only unlock a detachment if the unit with the rule is in the primary detachment. */
export const PRIMARY_ONLY_UNLOCK_RULES: readonly string[] = ['Tip of the Spear', 'Harbinger of Chaos']

/**
 * The prime advantage with which a High Command unit can fill a prime Command slot. The unit then neither earns credits
 * nor unlocks detachments.
 */
export const SPECIAL_ASSIGNMENT = 'Special Assignment'
export const LOGISTICAL_BENEFIT = 'Logistical Benefit'

/** A unit with this advantage earns a credit for a detachment, like a unit in a Command slot. */
export const PETTY_WARLORD = 'Petty Warlord'

/** Units with this rule can fill prime slots, but never have a prime advantage. */
export const INDUCTII = 'Inductii'

/** With this sub-faction, all slots of a Lord of War detachment are prime. */
export const QUESTORIS_MENDICANT = 'Questoris Mendicant'

/** Allies that don't count towards the points limit for allies, by the army that they serve. */
export const UNLIMITED_ALLIES: Readonly<Record<string, string>> = { mechanicum: 'skitarii-conclaves' }

/** The Faction Traits of the Mechanicum. */
export const MECHANICUM_TRAITS: readonly string[] = [
  'Reductor',
  'Cybernetica',
  'Lacrymaerta',
  'Myrmidax',
  'Macrotek',
  'Malagra',
  'Archimandrite',
]

/** The Faction Traits of the Skitarii. */
export const SKITARII_TRAITS: readonly string[] = ['Acquisitor', 'Expurgator', 'Vindictor', 'Scourger']

/** The Ætheric Dominions of Daemons. */
export const DOMINIONS: readonly string[] = [
  'Encroaching Ruin',
  'Formless Distortion',
  'Heedless Slaughter',
  'Infernal Tempest',
  'Malevolent Artifice',
  'Putrid Corruption',
  'Rapturous Sensation',
  'Ravenous Dissolution',
]

/** A rule that adds slots to the detachment of the unit that has the rule. */
export interface RuleSlotGrant {
  rule: string
  count: number
  faction: string
  units: readonly string[]
  /** In these slots, units have the trait `to` instead of `from`. */
  trait: { from: string; to: string }
  loses: readonly string[]
}

const CASTELLAX = ['Castellax Battle Maniple', 'Castellax Destructor Maniple']
const BONDED = { from: 'Cybernetica', to: 'Bonded Automata' }

export const RULE_SLOT_GRANTS: readonly RuleSlotGrant[] = [
  { rule: 'Master of Automata', count: 1, faction: 'mechanicum', units: CASTELLAX, trait: BONDED, loses: [] },
  { rule: 'Lord of Automata', count: 1, faction: 'mechanicum', units: CASTELLAX, trait: BONDED, loses: [] },
  {
    rule: 'Legiones Thallaxes',
    count: 2,
    faction: 'mechanicum',
    units: ['Thallax Cohort'],
    trait: { from: 'Reductor', to: 'Bonded Reductor' },
    loses: ['Aegis of Pain'],
  },
]

/**
 * A Primarch's rule for the primary detachment of his Legion. It applies once four of the Troops slots are filled as
 * the rule demands.
 */
export interface PrimarchSireRule {
  rule: string
  /**
   * Names of the units that count towards the four filled Troops slots that the rule needs. If absent, every unit
   * counts.
   */
  units?: readonly string[]
  /** Units that must be among those in the rule's four Troops slots, and how many of each. */
  among?: Readonly<Record<string, number>>
  /**
   * Only units with a certain option count towards the rule's four Troops slots: the name of the option, or of its
   * group, must start with this text.
   */
  picked?: string
  /** Units that the rule lets fill Transport slots. Rules without this list make all Troops slots prime instead. */
  inTransports?: readonly string[]
}

const [TACTICAL, ASSAULT] = ['Tactical Squad', 'Assault Squad']
const [BREACHER, DESPOILER] = ['Breacher Squad', 'Despoiler Squad']

export const PRIMARCH_SIRE_RULES: readonly PrimarchSireRule[] = [
  { rule: 'Sire of the Dark Angels', among: { [TACTICAL]: 1, [ASSAULT]: 1, [BREACHER]: 1 } },
  { rule: "Sire of the Emperor's Children", units: [TACTICAL, ASSAULT] },
  { rule: 'Sire of the Iron Warriors', units: [TACTICAL, BREACHER] },
  { rule: 'Sire of the White Scars', inTransports: ['Land Raider Explorator'] },
  { rule: 'Sire of the Space Wolves', units: ['Grey Slayer Pack'] },
  { rule: 'Sire of the Imperial Fists', units: [TACTICAL, BREACHER] },
  { rule: 'Sire of the Night Lords', units: ['Terror Squad', ASSAULT] },
  { rule: 'Sire of the Blood Angels', units: [ASSAULT] },
  { rule: 'Sire of the Iron Hands', units: [TACTICAL, BREACHER] },
  { rule: 'Sire of the World Eaters', units: [ASSAULT, DESPOILER] },
  { rule: 'Sire of the Ultramarines', among: { [ASSAULT]: 2, [TACTICAL]: 2 } },
  { rule: 'Sire of the Death Guard', units: [TACTICAL] },
  { rule: 'Sire of the Thousand Sons', picked: 'Prosperine Arcana' },
  { rule: 'Sire of the Sons of Horus', units: [TACTICAL, DESPOILER] },
  { rule: 'Sire of the Word Bearers', units: [DESPOILER, TACTICAL] },
  { rule: 'Sire of the Salamanders', picked: 'Forge-crafted' },
  { rule: 'Sire of the Raven Guard', units: [TACTICAL, ASSAULT] },
  { rule: 'Sire of the Alpha Legion', units: [TACTICAL, ASSAULT] },
]

/** The rule that granted a slot, recognised by the slot's key. */
export const ruleGrantOfSlot = (slotKey: string | undefined): RuleSlotGrant | undefined =>
  slotKey === undefined ? undefined : RULE_SLOT_GRANTS.find((row) => slotKey.startsWith(`${row.rule}:`))
