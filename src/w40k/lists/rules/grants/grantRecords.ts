import type { StatKey, WeaponKind, WeaponScope, WeaponStatKey } from '@/w40k/data/records'

// What a character's abilities give to the unit that it is part of, read from their texts. Two kinds of rules are read:
// those that begin "While this model leads a unit, …", and those about "this unit" on a datasheet that can lead.
// grantClauses.ts normalises the texts; grantPhrases.ts, savePhrases.ts and statPhrases.ts recognise their wordings.

export interface LeaderGrantBase {
  /** The name of the ability that the grant comes from. */
  source: string
  /** The datasheet that carries the ability. */
  from: string
  /** If set, the rule applies only while leading this unit, given by name or keyword. */
  leads?: string
  /** The rule is about "this unit", so it also applies while the character is alone. */
  unitScoped?: true
}

export interface LeaderWeaponGrant extends LeaderGrantBase {
  keyword: string
  kind?: WeaponKind
}

export interface LeaderAbilityGrant extends LeaderGrantBase {
  ability: string
}

export interface LeaderStatGrant extends LeaderGrantBase {
  statDelta?: Partial<Record<StatKey, number>>
  statSet?: Partial<Record<StatKey, number>>
  weaponDelta?: Partial<Record<WeaponStatKey, number>>
  weaponScope?: WeaponScope
  /** The unit keeps the change even after the character has been destroyed. */
  wholeBattle?: true
  /** Only the bodyguard models get the change, not the characters. */
  bodyguardOnly?: true
}

export interface LeaderSaveGrant extends LeaderGrantBase {
  save: 'invuln' | 'fnp'
  value: number
  scope?: WeaponKind
  /** The save applies only against some attacks or in some cases, which `text` describes. */
  qualified?: true
  against?: ('psychic' | 'mortal')[]
  text: string
}

export interface LeaderKeywordGrant extends LeaderGrantBase {
  keyword: string
}

export type LeaderGrant =
  LeaderWeaponGrant | LeaderAbilityGrant | LeaderStatGrant | LeaderSaveGrant | LeaderKeywordGrant

export interface GrantingAbility {
  name: string
  description?: string
  wargearConditional?: boolean
  /** Set on the ability that stands for the character's Enhancement. */
  fromEnhancement?: true
  grantsKeywords?: string[]
}

/** The datasheet of a character with what it carries in a list. */
export interface GrantingCharacter {
  name?: string
  keywords?: readonly string[]
  attachTo?: readonly string[]
  abilities?: GrantingAbility[]
}
