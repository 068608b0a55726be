import type { EditionId, StatMod, Stratagem } from '@/w40k/data/records'
import type { ValidationIssue } from '../records'
import type { AllyTable } from '../rules/allies/allies'

/** What an army list of this game size may contain. */
export interface BattleSize {
  name: string
  /** The highest points limit that counts as this game size. */
  max: number
  enhancements: number
  /** How many copies a list may have of a datasheet that is neither Epic Hero, Battleline nor Dedicated Transport. */
  other: number
  /** How many copies a list may have of a Battleline or Dedicated Transport datasheet. */
  battleline: number
  dp: number
  daemonPts: number
  agentRet: number
  agentChar: number
  agentReq: number
  /** Index of this size in the lists of points caps for allies. */
  allyCap: 0 | 1 | 2 | 3
  /** How many Titanic Characters a list may hold; absent for no limit. */
  titanicCharacters?: number
}

export interface DetachmentPicking {
  /** Choosing a detachment replaces the previous one. */
  single: boolean
  showDp: boolean
  fixed?: true
}

/** The least and the greatest value that a characteristic can be changed to. */
export type CharacteristicBounds = ReadonlyMap<string, { least?: number; greatest?: number }>

/** The most victory points that a side can score from missions in a battle. */
export interface MissionLimits {
  primary: number
  secondary: number
}

/** Permanent changes to characteristics by the rules of a detachment. */
export type DetachmentMods = (factionId: string, detachment: string) => readonly StatMod[]

/** How lists are built and played in one edition. Special formats such as Combat Patrol use a changed copy. */
export interface PlayRules {
  edition: EditionId
  /**
   * Special format that changes the edition's rules: King of the Colosseum or Combat Patrol. Absent for other lists.
   */
  format?: { name: string }
  /** The game sizes, from small to large. */
  sizes: readonly BattleSize[]
  /** The points limits to choose from. */
  pointsLimits: readonly number[]
  detachments: DetachmentPicking
  /** Whether the edition has Support units, which join a unit in addition to its Leader. */
  supports: boolean
  coreStratagems: readonly Stratagem[]
  /**
   * Whether the app has the edition's mission cards: primary missions by Force Disposition with their tables, twists
   * and secondary missions. Without them players bring their own and enter the points.
   */
  missionCards: boolean
  missionLimits: MissionLimits
  /** The first battle round in which a primary mission scores, if the app doesn't have the mission's scoring table. */
  primaryFrom: number
  /**
   * `priced`: units cost points, and players choose their size and wargear. `fixed`: units are as in their Combat
   * Patrol box.
   */
  units: 'priced' | 'fixed'
  bounds: CharacteristicBounds
  /** Whether all units that are attached to each other can have an Enhancement, instead of only one of them. */
  enhancementEach: boolean
  /** Rules that let armies include allies, by faction and then by detachment or army rule. */
  allies: {
    detachments: AllyTable
    armyRules: AllyTable
    /**
     * Whether allies included by the rule of a detachment or army are exempt from the usual limits for their faction.
     */
    ruleAlone: boolean
  }
  /** Faction keywords of units that an army rule allows, but never as the Warlord, with the name of that rule. */
  noWarlordFactions: ReadonlyMap<string, string>
  /** Detachments in `WARLORD_LIFT_DETACHMENTS` that don't lift a Warlord ban in this edition. */
  withoutWarlordLift: ReadonlySet<string>
  /** Rules of keywords that differ from the glossary in this edition; null if the app doesn't have the rule. */
  keywords?: ReadonlyMap<string, string | null>
  /** Rules of core abilities that differ from coreAbilities.ts in this edition. */
  coreAbilities?: ReadonlyMap<string, string>
  /** How far arriving units stay away from the enemy. */
  arrivalDistance: string
  /** Whether the players alternate their moves before the first turn, instead of one making all of theirs first. */
  scoutsInTurns: boolean
  /** Whether rules that offer the player a choice have their 10th edition wording. */
  earlierChoices: boolean
  /** How detachments change their units. `own` stands for the tables in modTable.ts, which also cover Enhancements. */
  modTable: 'own' | DetachmentMods
  findings: EditionMessages
  /** Whether the home screen has tiles for all parts of the app, or only for browsing and searching datasheets. */
  hqTiles: 'all' | 'datasheets'
  simulator: boolean
  /** Whether the HQ shows the battle log and the player's own tournaments. */
  battleLog: boolean
  crusade: boolean
  /** Whether lists show which of their models the player owns. */
  collection: boolean
  /** Whether datasheets show what the latest update has changed. */
  latestUpdate: boolean
}

/** Messages whose wording depends on the edition. */
export interface EditionMessages {
  noDetachment: () => string
  /** The error for a list with several detachments; absent if the edition allows them. */
  severalDetachments?: (names: readonly string[]) => ValidationIssue
  tooManyEnhancements: (choices: number, size: BattleSize) => ValidationIssue
  /**
   * The message if a list code of this edition is imported into another edition. `offered`: whether the app has the
   * data of this edition.
   */
  codeElsewhere: (offered: boolean) => string
}
