import type { Datasheet } from '@/w40k/data/records'
import type { RosterUnit } from '@/w40k/lists/records'
import type { AttachRole } from '@/w40k/lists/rules/attachment/attachment'
import type { LeaderAbilityGrant } from '@/w40k/lists/rules/grants/grantRecords'
import type { GivenSave } from './saves'
import type { FamilyContext } from './statMods'
import type { WeaponKeywordGrant as UnitKeywordGrant } from './weaponBuffs'

export interface WeaponKeywordGrant extends UnitKeywordGrant {
  /** The datasheet or rule that `source` belongs to. */
  from: string
  /** Whose weapons a detachment rule changes, as printed: "ORKS INFANTRY". */
  subject?: string
  subjectNoun?: 'units' | 'models'
}

/** An ability that attached characters give to the unit. */
export type GrantedAbility = Pick<LeaderAbilityGrant, 'ability' | 'source' | 'from'>

/** Everything in an attached unit that affects the datasheet of one of its members. */
export interface AttachedUnitEffects extends Required<FamilyContext> {
  units: readonly Pick<Datasheet, 'name' | 'keywords' | 'modelKeywords' | 'abilities'>[]
  /** Enhancement or Upgrade in the attached unit → name of the first datasheet that has it. */
  owners: ReadonlyMap<string, string>
  weaponKeywords: readonly WeaponKeywordGrant[]
  saves: readonly GivenSave[]
  keywords: readonly string[]
}

export interface AttachedUnitMember {
  /** Absent if the datasheet is viewed outside a list. */
  ru?: RosterUnit
  unit: Datasheet
  factionId: string
  /** Absent for a unit on its own. */
  role?: AttachRole | 'Bodyguard'
  /** Destroyed in the battle. */
  dead?: boolean
}
