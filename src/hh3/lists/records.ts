import type { HH3Allegiance, HH3RitePackage } from '../data/records'

/**
 * One Horus Heresy force. Never changed in place: every edit gives a new record that shares what stayed the
 * same. A field that was cleared is absent, never empty. A force may name units, slots and definitions that a
 * newer data pack lacks.
 */
export interface HH3Roster extends HH3SwornOaths, HH3SubFactions {
  id: string
  name: string
  edition: 'hh3'
  /** Id of the force's army list; absent if the force only uses the list that all Legions share. */
  legion?: string
  allegiance: HH3Allegiance
  pointsLimit: number
  /** "primary" and "warlord" first, then the added ones. */
  detachments: HH3Detachment[]
  designation?: string
  /** The rite of war that the force's Legion follows; absent for "astartes", the usual one. */
  ritePackage?: HH3RitePackage
  /** The two forces of a doubles side, if this force is both of them combined. */
  partners?: [HH3DoublesPartner, HH3DoublesPartner]
  locked?: true
  createdAt: string
  updatedAt: string
  /** Time of the player's last edit. Absent if it is the same as `updatedAt`. */
  editedAt?: string
}

export type HH3DoublesPartner = Pick<HH3Roster, 'name' | 'legion'>

/**
 * The sub-factions chosen for an army list. Stored on the force for its own list, and on a detachment that uses a
 * different list.
 */
export interface HH3SubFactions {
  subFaction?: string
  secondSubFaction?: string
}

/** Stored on the force for the main contingent, and on the detachment for an allied one. */
export interface HH3SwornOaths {
  oaths?: string[]
  oathLegion?: string
  oathChoices?: Record<string, string>
}

export interface HH3Detachment extends HH3SwornOaths, HH3SubFactions {
  key: string
  defId: string
  fills: HH3Fill[]
  /** Only for allied detachments, and for those that extend another one. */
  legion?: string
  /** Key of the detachment that this one extends: an allied detachment, or hired Lords of War. */
  linkedTo?: string
  /** Only for the second force of a doubles side, which has its own rite. */
  ritePackage?: HH3RitePackage
}

export interface HH3Fill {
  slotKey: string
  /** The slot's role when it was filled. If the slot still exists, its current role takes precedence. */
  role: string
  prime: boolean
  factionId: string
  unitId: string
  config?: HH3FillConfig
  notes?: string
  advantage?: string
  /** Role of the slot that the advantage adds. */
  advantageRole?: string
}

export type HH3CountsByName = Record<string, number>

export interface HH3FillConfig {
  modelCounts?: HH3CountsByName
  /** Picks by group key. */
  choices?: Record<string, HH3CountsByName>
  upgrades?: Record<string, true>
  subCounts?: HH3CountsByName
}

export const MAIN_CONTINGENT = 'main'
export const PRIMARY_DETACHMENT_KEY = 'primary'
export const WARLORD_DETACHMENT_KEY = 'warlord'
/** Prefix of the second force's detachment keys, if two forces fight as one side. */
export const PARTNER_KEY_PREFIX = 'p2-'
