/** Rules of which an army may hold only so many carriers. */
export const RULE_ARMY_CAPS: readonly { rule: string; cap: number }[] = [{ rule: 'Consul-Delegatus', cap: 1 }]

/** Its carrier in a Command slot earns an apex credit. */
export const CONSUL_DELEGATUS = 'Consul-Delegatus'

/** The advantage through which a High Command unit holds a prime Command slot. */
export const SPECIAL_ASSIGNMENT = 'Special Assignment'
export const LOGISTICAL_BENEFIT = 'Logistical Benefit'

/** Its holder earns a detachment as a Command choice does. */
export const PETTY_WARLORD = 'Petty Warlord'

/** A rule that gives its carrier's detachment slots of their own. */
export interface RuleSlotGrant {
  rule: string
  count: number
  faction: string
  units: readonly string[]
  /** What a unit seated there has in place of its own trait. */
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

/** The rule that granted a slot, told from its key. */
export const ruleGrantOfSlot = (slotKey: string | undefined): RuleSlotGrant | undefined =>
  slotKey === undefined ? undefined : RULE_SLOT_GRANTS.find((row) => slotKey.startsWith(`${row.rule}:`))
