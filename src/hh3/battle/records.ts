import { tgHeresy as tg } from '@/i18n/content'
import { type Phrase, phraseOf, sayEnglish, sayValue } from '@/i18n/phrase'
import type { HH3Allegiance, HH3SecondaryKey } from '../data/records'
import type { HH3DoublesPartner, HH3Roster } from '../lists/records'

/** Side One is 0 and Side Two is 1, on every phone. */
export type HH3Side = 0 | 1
export type BothSides<T> = [T, T]

export const otherSide = (side: HH3Side): HH3Side => (side === 0 ? 1 : 0)

/* ---- The running battle ---- */

/**
 * How to merge a field that the other phone has changed too, or that an undo changes back. `merging.ts` applies these
 * rules. Each record below is followed by a table of the rules for its fields, so that the compiler asks for a rule
 * when a field is added.
 */
export type HH3MergeRule =
  /** No player's step changes the field, for example the battle's id. */
  | 'fixed'
  /** The last change wins. */
  | 'latest'
  /** A number, such as victory points: the changes made on both phones are added up. */
  | 'count'
  /** A list: entries that either phone has added or removed are merged. */
  | 'entries'
  /**
   * A vehicle's hull points and hits: the changes of both phones add up. `hits.ts` drops a change that is no longer
   * possible, such as damage to a wreck.
   */
  | 'hull'
  /**
   * A value or list entry that can only be set once, such as a scored secondary objective. If both players set it, only
   * the first step counts.
   */
  | 'once'
  /** A flyer's assignment: a step that changes it only counts if the other phone hasn't changed it in the meantime. */
  | 'place'
  | 'turn'
  | 'lastScored'
  | 'markers'
  | 'log'
  /** A field that belongs to one player turn: a step made in another turn doesn't change it. */
  | { readonly inTurn: HH3MergeRule }
  | { readonly bySide: HH3MergeRule }
  | { readonly byKey: HH3MergeRule }
  | { readonly fields: Readonly<Record<string, HH3MergeRule>> }

type MergeRulesOf<T> = { readonly [Field in keyof T]-?: HH3MergeRule }

export interface HH3BattleSession {
  /** The time at which the battle began, in milliseconds, in base 36. */
  id: string
  /** Ids of the forces. Two forces that play together have "first+second". */
  rosterIds: BothSides<string>
  pointsLimit: number
  turn: HH3TurnState
  ledgers: BothSides<HH3ReactionLedger>
  /** By unit key, like all maps of units. A unit without an entry is unharmed. */
  conditions: Record<string, HH3UnitCondition>
  sorties?: Record<string, HH3Sortie>
  /** The player turn in which a unit last manifested a power, as `playerTurnKey` writes it. */
  psychicUsed?: Record<string, string>
  mission: HH3MissionState
  /** The last player turn whose held objectives have been scored, as `playerTurnKey` writes it. */
  lastScored?: string
  /** All player turns whose held objectives have been scored. */
  scored?: Record<string, true>
  /** Oldest first. */
  log: HH3LogEntry[]
  /** Both forces as they were mustered, for every phone that sees the battle. */
  linkedRosters?: BothSides<HH3Roster>
  linkCode?: string
}

/** The effect of one change on a battle, kept so that it can be reapplied on top of the other phone's changes. */
export interface HH3RecordedStep {
  /** The player turn in which the change was made. */
  at: string
  /** The parts that differ, as they were and as they became. */
  before: Partial<HH3BattleSession>
  after: Partial<HH3BattleSession>
}

/**
 * An earlier state of the battle. The step that followed was made by this phone's player, unless the state is marked as
 * `heard`.
 */
export type HH3PastBattleState = HH3BattleSession & { heard?: true }

export interface HH3TurnState {
  battleTurn: number
  totalTurns: number
  /** Who plays first in every battle turn. */
  firstSide: HH3Side
  activeSide: HH3Side
  /** Index into `HH3_SEQUENCE`. */
  step: number
  over: boolean
}

export interface HH3ReactionLedger {
  /** Reaction points left in this player turn. */
  pool: number
  /** Overspent points: both phones have spent the last ones at once. */
  owed?: number
  /** Units that have reacted in this player turn, by unit key, and rules that have made a reaction cheaper. */
  unitReacted: Record<string, true>
  /** Once-per-battle reactions that have been used, by name. */
  onceUsed: Record<string, true>
}

const LEDGER = {
  pool: { inTurn: 'count' },
  owed: { inTurn: 'count' },
  unitReacted: { inTurn: { byKey: 'once' } },
  onceUsed: { byKey: 'once' },
} as const satisfies MergeRulesOf<HH3ReactionLedger>

export const UNIT_STATUSES = ['pinned', 'suppressed', 'stunned', 'routed', 'disgraced'] as const
export type HH3UnitStatus = (typeof UNIT_STATUSES)[number]

export const LEGION_STATES = ['stupefied', 'lost-to-the-nails'] as const
export type HH3LegionState = (typeof LEGION_STATES)[number]

export interface HH3UnitCondition {
  /** In the order gained. */
  statuses: HH3UnitStatus[]
  legionState?: HH3LegionState
  lockedInCombat?: boolean
  destroyed?: boolean
  embarked?: boolean
  hullPointsLost?: number
  /**
   * The vehicle's total number of hull points, set once it has been hit. Earlier app versions send neither this nor
   * `hits`.
   */
  hullPoints?: number
  /** Hits that have cost a hull point, oldest first, each with an id of its own. */
  hits?: string[]
}

const CONDITION = {
  statuses: 'entries',
  legionState: 'latest',
  lockedInCombat: 'latest',
  destroyed: 'latest',
  embarked: 'latest',
  hullPointsLost: 'hull',
  hullPoints: 'latest',
  hits: 'hull',
} as const satisfies MergeRulesOf<HH3UnitCondition>

/** The current sortie of a flyer. */
export interface HH3Sortie {
  /** The roll that the flyer needs to arrive from the Aerial Reserves. */
  tn: number
  /** The assignment that the flyer is carrying out; undefined while it waits in reserve. */
  assignment?: string
  retired?: true
}

const SORTIE = {
  tn: 'latest',
  assignment: 'place',
  retired: 'latest',
} as const satisfies MergeRulesOf<HH3Sortie>

export interface HH3ObjectiveMarker {
  id: string
  value: number
}

export interface HH3MissionState {
  missionId: string
  markers: HH3ObjectiveMarker[]
  /** The side that holds each marker, by the marker's id. */
  control: Record<string, HH3Side | null>
  vp: BothSides<number>
  /** The secondary objectives that each side has scored. */
  secondaries: BothSides<HH3SecondaryKey[]>
  counterOffensive: HH3Side | null
  /** `survivor` is null if neither side had models left. */
  suddenDeath: { survivor: HH3Side | null } | null
}

const MISSION = {
  missionId: 'fixed',
  markers: 'markers',
  control: { byKey: 'latest' },
  vp: { bySide: 'count' },
  secondaries: { bySide: 'once' },
  counterOffensive: 'once',
  suddenDeath: 'latest',
} as const satisfies MergeRulesOf<HH3MissionState>

export const MERGE_RULES = {
  id: 'fixed',
  rosterIds: 'fixed',
  pointsLimit: 'fixed',
  turn: 'turn',
  ledgers: { bySide: { fields: LEDGER } },
  conditions: { byKey: { fields: CONDITION } },
  sorties: { byKey: { fields: SORTIE } },
  psychicUsed: { byKey: 'latest' },
  mission: { fields: MISSION },
  lastScored: 'lastScored',
  scored: { byKey: 'once' },
  log: 'log',
  linkedRosters: 'fixed',
  linkCode: 'fixed',
} as const satisfies MergeRulesOf<HH3BattleSession>

export const unitKey = (side: HH3Side, detachmentKey: string, slotKey: string): string =>
  `${side}:${detachmentKey}:${slotKey}`

export const sideOfUnit = (key: string): HH3Side => (key.startsWith('1:') ? 1 : 0)

/** Identifies one player turn of a battle: "2:1" is Side Two's in battle turn 2. */
export const playerTurnKey = (battleTurn: number, side: HH3Side): string => `${battleTurn}:${side}`

/* ---- The log ---- */

export interface HH3LogEntry {
  at: string
  /** The line in English, for app versions that can't read `said`. */
  text: string
  said?: Phrase
}

export const hh3LogLine = (said: Phrase, at = new Date().toISOString()): HH3LogEntry => ({
  at,
  text: sayEnglish(said),
  said,
})

/** The line in the reader's language. */
export function hh3LogText({ said, text }: HH3LogEntry): string {
  const known = phraseOf(said)
  return known ? sayValue(known, tg) : tg(text)
}

/* ---- Battles that are over ---- */

export interface HH3BattleRecord {
  id: string
  createdAt: string
  /** When the player last changed the record. */
  updatedAt?: string
  /** The day it was played: "2026-03-09". */
  date: string
  pointsLimit: number
  missionId: string
  /** By side, like `armies`. Only a damaged record has none. */
  vp?: BothSides<number>
  mySide: HH3Side
  myForceName: string
  myLegion?: string
  theirForceName: string
  theirLegion?: string
  myAllegiance?: HH3Allegiance
  theirAllegiance?: HH3Allegiance
  /** The forces of both sides, if one of them has two. */
  partners?: BothSides<readonly HH3DoublesPartner[]>
  /** False if Sudden Death or the players cut the battle short. */
  completed: boolean
  suddenDeath?: boolean
  /** True if the battle was played without the app and entered afterwards. */
  logged?: true
  firstTurn?: 'me' | 'them'
  /** Time used, in milliseconds, rounded to whole seconds. */
  clock?: { me: number; opponent: number }
  /** Only the newest records keep their armies and their log. */
  armies?: BothSides<HH3RecordUnit[]>
  log?: HH3LogEntry[]
  turn?: { reached: number; of: number }
  title?: string
  notes?: string
}

/** A record that hasn't been added to the log yet. */
export type HH3NewBattleRecord = Omit<HH3BattleRecord, 'id' | 'createdAt' | 'updatedAt' | 'vp'> &
  Required<Pick<HH3BattleRecord, 'vp'>>

export interface HH3RecordUnit {
  /** The unit's key in the battle. */
  key?: string
  name: string
  points: number
  factionId: string
  unitId: string
  /** Legion of the unit's detachment. */
  legion?: string
  destroyed?: true
}
