import type { Datasheet, StatMod } from '@/w40k/data/records'
import type { RosterUnit } from '@/w40k/lists/records'
import type { AttachRole } from '@/w40k/lists/rules/attachment/attachment'
import type { LeaderAbilityGrant } from '@/w40k/lists/rules/grants/grantRecords'
import type { LeaderSave } from './saves'
import type { WeaponKeywordGrant as UnitKeywordGrant } from './weaponBuffs'

export interface WeaponKeywordGrant extends UnitKeywordGrant {
  /** The datasheet or rule that holds the source. */
  from: string
  /** Whose weapons a detachment rule names, as printed, and whether it speaks of units or of single models. */
  subject?: string
  subjectNoun?: 'units' | 'models'
}

/** An ability that attached characters give to the unit. */
export type GrantedAbility = Pick<LeaderAbilityGrant, 'ability' | 'source' | 'from'>

/** What the attached unit brings to the sheet of one of its members. */
export interface FamilyInputs {
  /** The names held by the living members, this one included. */
  unitEnhancements: readonly string[]
  unitUpgrades: readonly string[]
  /** Enhancement or Upgrade to the datasheet of the first member that holds it. */
  familyEnhancementOwners: ReadonlyMap<string, string>
  /** Enhancement to the detachment that it was taken from. */
  enhancementFrom: ReadonlyMap<string, string>
  /** What the other living members have equipped, in lower case. */
  familyWargear: ReadonlySet<string>
  /** The other living members. */
  familyUnits: readonly Pick<Datasheet, 'name' | 'keywords' | 'modelKeywords' | 'abilities'>[]
  /** What the attached characters confer. */
  leaderGrants: readonly WeaponKeywordGrant[]
  leaderStatMods: readonly StatMod[]
  leaderSaves: readonly LeaderSave[]
  leaderKeywords: readonly string[]
}

export interface FamilyMember {
  /** Absent while the datasheet is browsed. */
  ru?: RosterUnit
  unit: Datasheet
  factionId: string
  /** Absent for a unit on its own. */
  role?: AttachRole | 'Bodyguard'
  /** Destroyed in the battle. */
  dead?: boolean
}
