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

// Messages between the phones of one battle. "me" is always the player of the phone that sends.

/** The pair that a phone belongs to in doubles. */
export const ROOM_TEAMS = ['host', 'away'] as const
export type RoomTeam = (typeof ROOM_TEAMS)[number]

/** The sender's choice for one of the receiver's cards. */
export interface CardAnswer {
  name: string
  choice: string
  /** When the choice was made, since the same one can be made again. Missing from earlier versions. */
  at?: string
}

/** Everything about the sending player, and the position that their phone has reached in the battle. */
export interface LiveState extends BattlePosition {
  me: SideScore
  firstTurn?: Side
  log: CpLogEntry[]
  primaryRounds?: number[]
  secondaryEvents: SecondaryEvent[]
  secondaries?: string[]
  mode?: SecondaryMode
  peerChoices?: CardAnswer[]
  /** Options that the sender has picked for their army rules. */
  armyChoices?: ArmyChoicePick[]
  /** Set if the sender's phone is on manual tracking. */
  tracking?: 'manual'
  /**
   * In doubles: whether the other pair's phone has got past the start of the battle. Absent until that phone is heard.
   */
  oppTracked?: boolean
  setup?: LiveSetup
  /**
   * Whether the sender can still switch to the receiver's game, if both players have begun one. Never set by earlier
   * versions.
   */
  mayFollow?: true
  /** When the sender's list was last edited, which can be during the battle. Missing from earlier versions. */
  listAt?: string
  destroyed?: string[]
  /** When the sender's units were marked as destroyed, or a mark was removed. Missing from earlier versions. */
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

/** A player's final scores and log, sent by their phone once it has ended the battle. */
export interface BattleEnding {
  log: CpLogEntry[]
  secondaryEvents: SecondaryEvent[]
  primaryRounds: number[]
  /** Only the sender's own units. Missing from earlier versions. */
  destroyedLog?: DestroyedLogEntry[]
  /** How many rounds were played while linked. Missing from earlier versions. */
  rounds?: number
  /** Whether the sender's army has earned the points for being painted. Missing from earlier versions. */
  battleReady?: boolean
  /** The sender has conceded. */
  conceded?: true
  /** When the scores were set. The receiver sends it back to confirm them. Missing from earlier versions. */
  at?: string
  /** The sender already has the receiver's final scores. Only earlier versions need this. */
  isSettled?: true
}

/** A stratagem or ability that a teammate uses from a phone that only follows the battle. */
export interface TeamAction {
  /** Identifies one use of the stratagem or ability, so that it counts only once even if the message arrives twice. */
  id: string
  by?: string
  kind: 'stratagem' | 'ability'
  name: string
  cost?: number
  reactive?: true
  triggerId?: string
}

/** Sets the title and lines in English, for older app versions that can't translate them. */
export const wireRequest = (request: BattleChangeRequest): BattleChangeRequest =>
  request.said
    ? { ...request, title: sayEnglish(request.said.title), lines: request.said.lines.map(sayEnglish) }
    : request
