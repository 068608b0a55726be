import type { Side } from '@/battle/sides'
import { sayEnglish } from '@/i18n/phrase'
import type { BattleChangeRequest } from '../engine/link'
import type {
  ArmyChoicePick,
  BattlePosition,
  CpLogEntry,
  DestroyedLogEntry,
  GameType,
  LayoutLetter,
  ModelLossMap,
  SecondaryEvent,
  SecondaryMode,
  SideScore,
} from '../records'

/** What phones of one battle send each other. "me" is always the player of the phone that sends. */

/** The pair that a phone belongs to in doubles. */
export const SEATS = ['host', 'away'] as const
export type Seat = (typeof SEATS)[number]

/** What the sender chose for a card of the receiver. */
export interface Answer {
  name: string
  choice: string
  /** When it was given: the same choice can be made anew. Earlier versions don't tell it. */
  at?: string
}

/** The sender's whole side, and where its battle stands. */
export interface LiveState extends BattlePosition {
  me: SideScore
  firstTurn?: Side
  log: CpLogEntry[]
  primaryRounds?: number[]
  secondaryEvents: SecondaryEvent[]
  secondaries?: string[]
  mode?: SecondaryMode
  peerChoices?: Answer[]
  /** What the rules of the sender's armies let them choose. */
  armyChoices?: ArmyChoicePick[]
  /** That phone asks for nothing. */
  tracking?: 'manual'
  /** In doubles, where a phone of the other pair tracks the battle, too: whether it has played on. */
  oppTracked?: boolean
  setup?: LiveSetup
  /** It can still take over the receiver's game, where both players have begun one. Earlier versions never can. */
  mayFollow?: true
  /** When the sender's list was last edited, which can be in the middle of the battle. Earlier versions don't tell it. */
  listAt?: string
  destroyed?: string[]
  /** When the sender's units were marked, and when a mark was taken back. Earlier versions don't tell it. */
  destroyedLog?: DestroyedLogEntry[]
  lost?: ModelLossMap
}

/** The sender's setup, for a phone that joins a battle under way. */
export interface LiveSetup {
  pointsLimit: number
  gameType?: GameType
  twistRollOff?: Side
  kotcTable?: 'colosseum' | 'other'
  doubles: boolean
  mode: SecondaryMode
  manualDraws?: true
  fixed: string[]
  twist?: string
  /** The primary mission that goes with the twist. */
  twistMission?: string
  terrainLayout?: LayoutLetter
  firstTurn: Side
  defender: Side
  name?: string
  disposition?: string
}

/** What a phone that has ended the battle says of its own player. */
export interface Ending {
  log: CpLogEntry[]
  secondaryEvents: SecondaryEvent[]
  primaryRounds: number[]
  /** Of their own units. Earlier versions don't tell it. */
  destroyedLog?: DestroyedLogEntry[]
  /** So many were played together. Earlier versions don't tell it. */
  rounds?: number
  /** Whether their army has earned the points of a painted one. Earlier versions don't tell it. */
  battleReady?: boolean
  /** They have conceded. */
  conceded?: true
  /** Since when it has been so: with this the receiver answers that it has heard it. Earlier versions don't tell it. */
  at?: string
  /** That phone knows all of the receiver's side: for earlier versions, which say this in place of that answer. */
  isSettled?: true
}

/** A teammate who follows the battle on another phone uses something of their army. */
export interface TeamAction {
  /** One for each ask: a message can arrive twice. */
  id: string
  by?: string
  kind: 'stratagem' | 'ability'
  name: string
  cost?: number
  reactive?: true
  triggerId?: string
}

/** In English, for phones that don't know the phrases. */
export const wireRequest = (request: BattleChangeRequest): BattleChangeRequest =>
  request.said
    ? { ...request, title: sayEnglish(request.said.title), lines: request.said.lines.map(sayEnglish) }
    : request
