import type { EditionId, StatMod, Stratagem } from '@/w40k/data/records'
import type { ValidationIssue } from '../records'
import type { AllyTable } from '../rules/allies/allies'

/** The caps of a game size. */
export interface BattleSize {
  name: string
  /** The largest points limit of the size. */
  max: number
  enhancements: number
  /** Copies of a datasheet that is neither Epic Hero, Battleline nor Dedicated Transport. */
  other: number
  /** Copies of a Battleline or Dedicated Transport datasheet. */
  battleline: number
  dp: number
  daemonPts: number
  agentRet: number
  agentChar: number
  agentReq: number
  /** The place of the size in the points caps of allies. */
  allyCap: 0 | 1 | 2 | 3
  /** How many Titanic Characters a list may hold; absent for no limit. */
  titanicCharacters?: number
}

export interface DetachmentPicking {
  /** A choice replaces the chosen detachment. */
  single: boolean
  showDp: boolean
  fixed?: true
}

/** The least and the greatest value that a characteristic can be changed to. */
export type CharacteristicBounds = ReadonlyMap<string, { least?: number; greatest?: number }>

/** The most victory points that missions give a side over a battle. */
export interface MissionLimits {
  primary: number
  secondary: number
}

/** What the rules of a detachment change for good. */
export type DetachmentMods = (factionId: string, detachment: string) => readonly StatMod[]

/** How lists are played. Each edition gives one such record, and a small format lays its own rules over it. */
export interface PlayRules {
  edition: EditionId
  /** The small format; absent where a list is played by its edition alone. */
  format?: { name: string }
  /** The game sizes, from small to large. */
  sizes: readonly BattleSize[]
  /** The points limits to choose from. */
  pointsLimits: readonly number[]
  detachments: DetachmentPicking
  /** Some units have to join another one, beside its Leader. */
  supports: boolean
  coreStratagems: readonly Stratagem[]
  /**
   * The app has the edition's mission cards: primary missions by Force Disposition with their tables, twists and
   * secondary missions. Without them players bring their own and enter the points.
   */
  missionCards: boolean
  missionLimits: MissionLimits
  /** The battle round from which a primary mission that players bring along scores. */
  primaryFrom: number
  /** Priced units are built by the player, fixed ones come as their box holds them. */
  units: 'priced' | 'fixed'
  bounds: CharacteristicBounds
  /** Whether each unit of an attached unit can have an Enhancement, or one of them for all. */
  enhancementEach: boolean
  /** The rules that let armies include allies, by faction and then by the detachment or army rule that holds them. */
  allies: {
    detachments: AllyTable
    armyRules: AllyTable
    /** The caps of a faction family do not hold for allies that come by such a rule. */
    ruleAlone: boolean
  }
  /** Faction keywords on cards of units that an army rule admits, but never as the Warlord; with that rule's name. */
  noWarlordFactions: ReadonlyMap<string, string>
  /** Detachments of `WARLORD_LIFT_DETACHMENTS` that lift no ban here. */
  withoutWarlordLift: ReadonlySet<string>
  /** Where the edition has another rule under a keyword than the glossary; null where the app knows none. */
  keywords?: ReadonlyMap<string, string | null>
  /** Where it has another rule under the name of a core ability than coreAbilities.ts. */
  coreAbilities?: ReadonlyMap<string, string>
  /** How far arriving units stay away from the enemy. */
  arrivalDistance: string
  /** Whether the players take turns with their moves before the first turn, or one of them makes all of theirs first. */
  scoutsInTurns: boolean
  /** The rules that let a player choose something are in their earlier form. */
  earlierChoices: boolean
  /** The changes in modTable.ts are this edition's own, or its detachments have others. */
  modTable: 'own' | DetachmentMods
  findings: EditionFindings
  /** The HQ has a tile for each part of the app, or for the edition's datasheets alone. */
  hqTiles: 'all' | 'datasheets'
  simulator: boolean
  /** Leads to the log of battles and the player's own tournaments. */
  battleLog: boolean
  crusade: boolean
  /** Lists tell which of their models the player owns. */
  collection: boolean
  /** Datasheets tell what the latest update has changed. */
  latestUpdate: boolean
}

/** What is told in words of the edition's own. */
export interface EditionFindings {
  noDetachment: () => string
  /** Told of a list with several detachments, where the edition allows only one. */
  severalDetachments?: (names: readonly string[]) => ValidationIssue
  tooManyEnhancements: (choices: number, size: BattleSize) => ValidationIssue
  /** Told of a list code of this edition that is pasted into another one; `offered` tells whether the app has its data. */
  codeElsewhere: (offered: boolean) => string
}
