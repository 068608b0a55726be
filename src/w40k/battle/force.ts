import type { TurnKind } from '@/datasheets/turns'
import type { PhaseId } from '@/w40k/data/phases'
import type { EditionId, Stratagem, UnitScope } from '@/w40k/data/records'
import type { CrusadePrompt } from '@/w40k/lists/stats/crusadeEffects'
import type { CpClaim } from './records'
import type { StratagemLimit } from './rules/rows/stratagemLimits'

/** A unit as the rules of a phase see it. */
export interface ForceUnit {
  name: string
  /** Includes the name of the unit's own faction. */
  keywords: string[]
  uid: string
  list?: string
  crusade?: CrusadePrompt[]
  /** Keys of the rules that come with the unit's chosen wargear. */
  battlegear?: string[]
  /** How many of each piece of wargear the unit carries, if more than one. Keys as in `battlegear`. */
  pieces?: Readonly<Record<string, number>>
  /** Abilities that a detachment lets the unit use twice, as normalised by `lettersAndDigitsOf`. */
  usedTwice?: readonly string[]
  codexGame?: 'codex' | 'current'
  warlord?: true
  enhancement?: string
  upgrade?: string
  /** Number of models, if more than one. */
  models?: number
  /** The uid of the unit that this one is attached to. */
  leads?: string
  /**
   * True if the unit always fights first. Otherwise the ability that gives this, one of several that the player picks
   * from.
   */
  fightsFirst?: true | CardAbility
  givesFightsFirst?: true
  owner?: string
  /** An ally's own faction. */
  alliedFactionId?: string
  /** Id of a character that the player has built, whose datasheet isn't listed by any faction. */
  crucibleId?: string
}

/** An ability in a section of a unit's card from which the player picks one. */
export type CardAbility = Pick<PhaseTrigger, 'unit' | 'section' | 'name'>

/**
 * A detachment's stratagem. If the app has a preview of the faction's new codex, `codexGame` tells whether the
 * stratagem exists only in that codex or only in the current rules.
 */
export interface DetachmentStratagem extends Stratagem {
  codexGame?: 'codex' | 'current'
}

export interface BattleArmy {
  /** The player's label in doubles. */
  owner?: string
  factionId: string
  edition: EditionId
  detachments: string[]
  units: ForceUnit[]
  /** The army's units aren't known, as when the player entered the army by hand. */
  unitsUnknown?: boolean
  detachmentStratagems: DetachmentStratagem[]
  triggeredCp: CpClaim[]
  crusadeGame?: { agendas: string[]; blessings: string[] }
}

/**
 * The armies of a side. `single`: only one. `unified`: two of the same faction, which share their rules. `convenience`:
 * two of different factions, each with rules for its own units only.
 */
export type ForceKind = 'single' | 'unified' | 'convenience'

/** One side with all its armies. Never changed once built. */
export interface BattleForce {
  factionId: string
  edition: EditionId
  detachments: string[]
  units: ForceUnit[]
  detachmentStratagems: DetachmentStratagem[]
  triggeredCp: CpClaim[]
  armies: BattleArmy[]
  reach: ForceKind
  /** Core stratagems that are not offered to this side. */
  barredCore?: string[]
}

export type TriggerSource =
  | 'army'
  | 'detachment'
  | 'unit'
  | 'crusade'
  | 'cp-ability'
  | 'stratagem'
  | 'core'
  | 'twist'
  | 'format'
  | 'patrol'

/** A rule that a side can use, or must remember, in a phase. */
export interface PhaseTrigger {
  id: string
  name: string
  text: string
  phase: PhaseId | 'round-start'
  /** In whose turn the rule applies, seen from the side that has it. */
  turn: TurnKind
  source: TriggerSource
  timing?: 'start' | 'end'
  prompt?: 'reminder' | 'choice'
  once?: 'battle'
  /** The battle rounds in which the rule applies, if not in all. */
  rounds?: readonly number[]
  /** Applies only at the end of a round's last turn. */
  closesRound?: true
  /** Applies only in battles with at least this points limit. */
  fromPoints?: number
  unit?: string
  /** The section of the unit's card from which the player picks the ability. */
  section?: string
  units?: string[]
  /** How many living units of the same name can use the rule, if several can. */
  count?: number
  owners?: string[]
  appliesTo?: UnitScope
  battlegear?: string
  enhancement?: string
  upgrade?: string
  cost?: number
  /** How often a stratagem can be used. */
  limit?: StratagemLimit
  amount?: number
}
