import type { TurnKind } from '@/datasheets/turns'
import type { PhaseId } from '@/w40k/data/phases'
import type { EditionId, Stratagem, UnitScope } from '@/w40k/data/records'
import type { UnitWindows } from '@/w40k/lists/stats/crusadeEffects'
import type { CpClaim } from './records'
import type { StratagemLimit } from './rules/rows/stratagemLimits'

/** A unit as the rules of a phase see it. */
export interface ForceUnit {
  name: string
  /** With the name of its own faction among them. */
  keywords: string[]
  uid: string
  list?: string
  crusade?: UnitWindows[]
  /** Keys of the rules that its chosen wargear carries. */
  battlegear?: string[]
  /** Of which it carries several pieces, and how many. */
  pieces?: Readonly<Record<string, number>>
  /** The abilities that a detachment lets it use twice, by their letters. */
  usedTwice?: readonly string[]
  codexGame?: 'codex' | 'current'
  warlord?: true
  enhancement?: string
  upgrade?: string
  /** Present only when there is more than one. */
  models?: number
  /** The uid of the unit that this one is attached to. */
  leads?: string
  /** Always, or by an ability between which and others its player picks. */
  fightsFirst?: true | CardAbility
  givesFightsFirst?: true
  owner?: string
  /** Of an ally: its own faction. */
  alliedFactionId?: string
  /** Of a character that the player has built: no faction lists its datasheet. */
  crucibleId?: string
}

/** One of the abilities in a section of a unit's card, of which the player picks. */
export type CardAbility = Pick<PhaseTrigger, 'unit' | 'section' | 'name'>

/** Printed for one of two games where the edition holds a codex preview beside today's rules. */
export interface ForceStratagem extends Stratagem {
  codexGame?: 'codex' | 'current'
}

export interface BattleArmy {
  /** The player's label in doubles. */
  owner?: string
  factionId: string
  edition: EditionId
  detachments: string[]
  units: ForceUnit[]
  /** An army from elsewhere that names no units. */
  unitsUnknown?: boolean
  detachmentStratagems: ForceStratagem[]
  triggeredCp: CpClaim[]
  crusadeGame?: { agendas: string[]; blessings: string[] }
}

/** How far a detachment's rules reach: in a force of convenience only the units of their own army. */
export type ForceReach = 'single' | 'unified' | 'convenience'

/** One side with all its armies. Never changed once built. */
export interface BattleForce {
  factionId: string
  edition: EditionId
  detachments: string[]
  units: ForceUnit[]
  detachmentStratagems: ForceStratagem[]
  triggeredCp: CpClaim[]
  armies: BattleArmy[]
  reach: ForceReach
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
  /** Whose turn it is, seen from the row's owner. */
  turn: TurnKind
  source: TriggerSource
  timing?: 'start' | 'end'
  prompt?: 'reminder' | 'choice'
  once?: 'battle'
  /** The battle rounds in which it acts, where not in all. */
  rounds?: readonly number[]
  /** At the end of the last turn of a round, not of every turn. */
  closesRound?: true
  /** Not in battles of a lower points limit. */
  fromPoints?: number
  unit?: string
  /** That of the card from which the player picks it. */
  section?: string
  units?: string[]
  /** How many living units of that name can use it, when there are several. */
  count?: number
  owners?: string[]
  appliesTo?: UnitScope
  battlegear?: string
  enhancement?: string
  upgrade?: string
  cost?: number
  /** Of a stratagem. */
  limit?: StratagemLimit
  amount?: number
}
