import type { EditionId } from '@/w40k/data/records'
import type { CrusadeCard } from './crusade/records'
import type { UnitComp, WargearPick } from './records'

/** An army as sent between phones and features: readable without game data, and complete enough to rebuild the list. */
export interface SharedArmy {
  app: 'quorvel'
  v: 1
  displayName?: string
  accent?: string
  name: string
  listId?: string
  /** Time of the last edit, sent by the army's player during a battle. */
  editedAt?: string
  order?: string[]
  faction: string
  factionName: string
  edition?: EditionId
  points: number
  limit: number
  gameType?: 'kotc' | 'combat-patrol'
  patrolId?: string
  detachments: string[]
  disposition?: string
  battleReady?: boolean
  crusade?: { points: number }
  units: SharedArmyUnit[]
  /** Set if the army was imported from a text that doesn't say who is attached to whom. */
  attachmentsUnknown?: true
  /** Keeps the list out of the battle archive. */
  keepOffArchive?: boolean
}

export interface SharedArmyUnit {
  name: string
  points: number
  uid?: string
  unitId?: string
  alliedFactionId?: string
  tierIndex?: number
  enhancementName?: string
  enhancementDetachment?: string
  upgradeName?: string
  warlord?: boolean
  attachedToUid?: string
  comp?: UnitComp
  wargear?: WargearPick[]
  keywordChoice?: string
  characterUpgrade?: boolean
  crusade?: CrusadeCard
}
