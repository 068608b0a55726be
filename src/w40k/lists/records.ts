import type { ListSubmission } from '@/events/registrations'
import type { EditionId } from '@/w40k/data/records'
import type { CrusadeCard, CrusadeForce } from './crusade/records'

/** How often each option is picked, by option key. */
export type PickMap = Record<string, number>

/** The chosen loadout of one unit. */
export interface UnitComp {
  counts: Record<string, number>
  weapons: Record<string, PickMap>
  /** One map for each model, for model types whose options are chosen model by model. */
  inst?: Record<string, PickMap[]>
}

export interface WargearPick {
  name: string
  points: number
}

/** One army list. Never changed in place: every edit gives a new record, and versions compare by identity. */
export interface Roster {
  id: string
  name: string
  /** Read through `rosterEdition`: an absent edition is the 11th. */
  edition?: EditionId
  factionId: string
  factionName: string
  detachmentNames: string[]
  detachmentName?: string
  dpLimit: number
  pointsLimit: number
  gameType?: 'kotc' | 'combat-patrol'
  patrolId?: string
  units: RosterUnit[]
  unitOrder?: string[]
  disposition?: string
  dispositionAuto?: true
  battleReady?: boolean
  openPlay?: true
  tournament?: true
  notes?: string
  folder?: string
  colour?: string
  locked?: true
  submittedTo?: ListSubmission[]
  lockedBySubmission?: true
  crusade?: CrusadeForce
  crusadeArmyOf?: string
  createdAt: string
  updatedAt: string
  editedAt?: string
}

export interface RosterUnit {
  uid: string
  unitId: string
  name: string
  tierIndex: number
  points: number
  alliedFactionId?: string
  enhancementName?: string
  enhancementPoints?: number
  enhancementDetachment?: string
  upgradeName?: string
  upgradePoints?: number
  wargear?: WargearPick[]
  wargearPoints?: number
  comp?: UnitComp
  attachedToUid?: string
  warlord?: boolean
  keywordChoice?: string
  characterUpgrade?: boolean
  nickname?: string
  modelNames?: Record<string, string[]>
  notes?: string
  split?: true
  crusade?: CrusadeCard
}

/** A problem found by list validation. */
export interface ValidationIssue {
  id: string
  severity: 'error' | 'warning'
  message: string
  detail?: string
  /** The unit on which the player can fix the problem. */
  uid?: string
}
