import type { GameResult } from '@/basics/gameResult'
import type { BySide, Side } from '@/battle/sides'
import type { Phrase } from '@/i18n/phrase'
import type { PhaseId, PhaseWindow } from '@/w40k/data/phases'
import type { EditionId } from '@/w40k/data/records'
import type { ArchivedList } from '@/w40k/lists/archive'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { Roster } from '@/w40k/lists/records'
import type { UnitMark } from '@/w40k/lists/unitMarks'

// Battles as the device stores them: the running one (`BattleSession`) and those in the log (`BattleRecord`).

export interface BattlePosition {
  /** 1 to 5. */
  round: number
  activeTurn: Side
  phase: PhaseId
}

// A moment of the battle, as the logs record it.
type Moment = Pick<BattlePosition, 'round' | 'phase'> & { turn: Side }

export type CpKind =
  'turn' | 'ability' | 'discard' | 'stratagem' | 'undo' | 'primary' | 'secondary' | 'change' | 'manual'

/** An entry of the command-point ledger. Entries are added, never taken out; an undone one counts for nothing. */
export interface CpLogEntry {
  id: string
  /** ISO time. */
  at: string
  undone: boolean
  side: Side
  delta: number
  /** English, in the fixed forms of its kind; shown in the reader's language. */
  reason: string
  kind: CpKind
  round: number
  turn?: Side
  phase?: PhaseId
  /** The unit that a stratagem was used on, or that used a limited ability. */
  unit?: string
  uid?: string
  /** The teammate who used it from a linked phone. */
  by?: string
  /** The battle's position at the time, if this was entered for an earlier one. */
  recordedIn?: Moment
  vp?: number
  /** The entry that this one undoes, or the swap that it takes back. */
  refId?: string
  said?: Phrase
}

/** One movement of one secondary card. A card is active until its event is scored or discarded. */
export interface SecondaryEvent {
  id: string
  side: Side
  name: string
  roundDrawn: number
  roundScored?: number
  points?: number
  discarded?: boolean
  roundDiscarded?: number
  /** The ledger entry of the command point gained for the discard. */
  discardCpId?: string
  /** The ledger entry of the New Orders that discarded or dealt this card. */
  newOrdersId?: string
  /** The id of a swap: on the card swapped away, and as `swapDrawId` on the one drawn for it. */
  swapId?: string
  swapDrawId?: string
  /** The card's swap was declined or taken back, so it isn't offered again. */
  swapKept?: boolean
  choice?: string
  /** The other phone's latest answer for this card, kept so that its old answer doesn't undo a correction. */
  answered?: string
  /** When that answer was given, by the other phone's clock. Missing from earlier versions. */
  answeredAt?: string
}

export interface ArmyChoicePick extends Moment {
  side: Side
  /** The teammate whose army picked; absent for the side's own army. */
  owner?: string
  /** The teammate who picked from a linked phone. */
  by?: string
  rule: string
  option: string
  at: string
}

export interface DestroyedLogEntry extends Moment {
  id: string
  side: Side
  name: string
  uid?: string
  list?: string
  /** False if the mark was removed. */
  dead: boolean
  at: string
}

/** Models lost, by unit and loadout. */
export type ModelLossMap = Readonly<Record<string, number>>

/** A unit put on the table by a rule during the battle. */
export interface SpawnedUnit extends Moment {
  id: string
  side: Side
  factionId: string
  unitId: string
  name: string
  fromUid: string
  fromName: string
}

export interface BattleCrusade {
  forceId: string
  agendas: string[]
  blessings: string[]
  points: number
  theirPoints?: number
}

/** One of the player's own tournament runs. A `TournamentTag` ties each battle to its round. */
export interface TournamentRun {
  id: string
  name: string
  /** Local calendar date. */
  date: string
  armyId: string
  armyName: string
  factionId: string
  pointsLimit: number
  gameType?: GameType
  mode: SecondaryMode
  rounds: number
  edition: EditionId
  createdAt: string
  finishedAt?: string
  /** Tells other windows which version is the newest. */
  updatedAt?: string
}

export interface TournamentTag {
  id: string
  name: string
  rounds: number
  round: number
}

export interface UnitRef {
  uid: string
  list?: string
}

export const GAME_TYPES = ['kotc', 'combat-patrol'] as const
export type GameType = (typeof GAME_TYPES)[number]
export const SECONDARY_MODES = ['tactical', 'fixed'] as const
export type SecondaryMode = (typeof SECONDARY_MODES)[number]
export const LAYOUT_LETTERS = ['A', 'B', 'C'] as const
export type LayoutLetter = (typeof LAYOUT_LETTERS)[number]

export interface SideScore {
  primary: number
  secondary: number
  /** The sum of the side's counted ledger entries. */
  cp: number
}

/** Tags of a battle that belongs to an event. */
interface EventTags {
  eventId?: string
  eventPairingId?: string
  eventName?: string
  eventKind?: string
  eventOpponentId?: string
}

/** A correction of the setup that the other player has still to answer. */
export interface SetupAsk {
  id: string
  firstTurn?: Side
  /** The fields that it changes on this phone, with their new values; null clears. */
  fields: [string, unknown][]
}

/** A choice that this phone made for a card of the other phone's player. */
export interface PeerChoice {
  name: string
  /** Id of the card's event that was active then. */
  event?: string
  choice: string
  at: string
}

/** How often each line of a scoring form is ticked, by `lineKey`. */
export type TickCounts = Readonly<Record<string, number>>

/**
 * The running battle. Never changed in place: the undo history holds earlier values. Optional fields are absent
 * rather than false or empty.
 */
export interface BattleSession extends BattlePosition, EventTags {
  /** When the battle began. It also identifies the battle. */
  startedAt: string
  /** The edition of the player's list; absent for the 11th. */
  edition?: EditionId

  rosterId?: string
  rosterName?: string
  /**
   * A copy of the player's list, stored when that is deleted, or when the battle is resumed after its end. While the
   * device has the list itself, that one counts, except in a resumed Crusade battle.
   */
  keptList?: Roster
  myName?: string
  myFactionId?: string
  myDetachments?: string[]
  myBattleReady?: boolean
  myDisposition?: string
  primaryMission?: string

  opponentName?: string
  opponentFactionId?: string
  opponentArmy?: SharedArmy
  opponentDisposition?: string
  opponentPrimaryMission?: string

  doubles?: true
  myPartnerArmy?: SharedArmy
  myPartnerName?: string
  opponentPartnerArmy?: SharedArmy
  opponentPartnerName?: string
  teamWarlord?: Partial<BySide<UnitRef>>
  myRoomTeam?: 'host' | 'away'
  /** Id of the phone whose proposal began a linked battle. */
  proposer?: string

  /** Present while the phones are linked; `linkRoomCode` keeps it afterwards. */
  roomCode?: string
  linkRoomCode?: string
  /** How many rounds were played until the link was closed. */
  linkedRounds?: number
  tournament?: TournamentTag

  pointsLimit: number
  gameType?: GameType
  twist?: string
  terrainLayout?: LayoutLetter
  twistRollOff?: Side
  kotcTable?: 'other'
  patrols?: Partial<BySide<string>>
  layoutRoll?: number
  crusadeGame?: BattleCrusade
  tracking?: 'manual'
  /** The tracking mode of the other phone, while linked. */
  oppTracking?: 'manual'
  /**
   * In linked doubles: whether the other pair's phone has got past the start of the battle; it may have left since.
   * Absent until that phone is heard.
   */
  oppTracked?: boolean
  battlePoints?: true
  firstTurn: Side
  defender?: Side

  secondaryMode?: SecondaryMode
  /** Absent if the same as the player's own. */
  oppSecondaryMode?: SecondaryMode
  manualDraws?: true
  oppManualDraws?: boolean
  secondaries?: string[]
  deck?: string[]
  oppSecondaries?: string[]
  oppDeck?: string[]
  secondaryEvents: SecondaryEvent[]
  /**
   * Ids of this side's units, in the order to which picks for cards refer: that of the army as the other phone has it,
   * or else of the list when the first pick was made. The list may have changed since. It stays on this phone.
   */
  pickOrder?: string[]
  peerChoices?: PeerChoice[]

  /** The furthest position reached; absent fields are those of the current one. */
  maxRound?: number
  maxTurn?: Side
  maxPhase?: PhaseId
  /**
   * The position from which the other phone has moved the battle on, and the cards held then. The tracker still has to
   * ask for whatever was due since. It stays on this phone.
   */
  unaskedFrom?: BattlePosition & { hand: string[] }
  dismissedTriggers: string[]

  me: SideScore
  opponent: SideScore
  /** Points of round 1 first. */
  primaryByRound: BySide<number[]>
  /**
   * The points as entered, if the battle counts fewer: those that don't count now will do so once another round is
   * corrected. It stays on this phone.
   */
  primaryEntered?: Partial<BySide<number[]>>
  cpLog: CpLogEntry[]
  /**
   * Ticks on scoring forms, by form, if the score alone doesn't show them. A form without ticks counts as answered, and
   * isn't shown again. Stays on this phone.
   */
  ticks?: Readonly<Record<string, TickCounts>>
  /**
   * The points from each scoring window of a round, by `windowKey`, and points typed in for a whole round. It stays on
   * this phone.
   */
  windowPoints?: Readonly<Record<string, number>>

  deadCpUnits?: BySide<UnitMark[]>
  modelsLost?: Partial<BySide<ModelLossMap>>
  destroyedLog?: DestroyedLogEntry[]
  armyChoices?: ArmyChoicePick[]
  spawned?: SpawnedUnit[]
  conceded?: Side
  /** The id that its record will have, even if two windows end the battle at once. */
  recordId?: string
  /** The id of the battle's record, if its end has been undone. Ending it again updates that record. */
  endedAs?: string
  /** The choices for the next battle, put aside when this one was resumed. */
  prepared?: object
  setupAsk?: SetupAsk
  /** A correction of the setup made while the other phone was away, as the question that it will be asked. */
  unsentSetup?: unknown
  /**
   * Id of the list that the other player knows, or empty for none. Set if another list was picked while they couldn't
   * be asked.
   */
  agreedList?: string
}

/** Changes to a session. A field that is present without a value is cleared. */
export type SessionPatch = { [Field in keyof BattleSession]?: BattleSession[Field] | undefined }

export type BattleResult = GameResult

/** A battle of the log. */
export interface BattleRecord extends EventTags {
  id: string
  /** Local calendar dates. `date`: when it ended, or as entered. `startedOn`: when it began. */
  date: string
  startedOn?: string
  /** When a tracked battle was begun. */
  startedAt?: string
  createdAt: string
  updatedAt: string

  myName?: string
  opponentName: string
  rosterId?: string
  rosterName: string
  myFactionId: string
  myDetachments?: string[]
  myList?: ArchivedList
  /** The same list with its whole loadouts and attachments, as a share code. */
  myListCode?: string
  /** Unit names by uid. From these, the Crusade force knows which units fought. */
  myUnits?: Record<string, string>
  opponentFactionId: string
  opponentDetachments?: string[]
  opponentList?: ArchivedList
  opponentListPrivate?: true
  /** The record's own fields from before a list was attached after the game. */
  opponentListAdded?: { factionId: string; detachments?: string[] }
  doubles?: true
  myPartnerFactionId?: string
  opponentPartnerFactionId?: string

  tournament?: TournamentTag
  /** One of the community's venues; its name is kept beside it. */
  venueId?: string
  venueName?: string
  organizerKind?: 'me' | 'friend' | 'club'
  /** Id of the player or the club. */
  organizerId?: string
  organizerName?: string
  roomCode?: string
  crusadeGame?: BattleCrusade
  /** Set when the battle was settled into its Crusade force. */
  crusade?: { forceId: string; settledAt: string }

  result: BattleResult
  conceded?: Side
  myScore: number
  opponentScore: number
  battlePoints?: true

  primaryMission: string
  opponentPrimaryMission?: string
  secondaryMission: string
  twist?: string
  pointsLimit?: number
  terrainLayout?: LayoutLetter
  gameType?: GameType
  patrols?: Partial<BySide<string>>
  layoutRoll?: number
  twistRollOff?: Side
  twistDp?: BySide<number>
  kotcTable?: 'other'
  tracking?: 'manual'
  firstTurn?: Side
  defender?: Side

  completed?: boolean
  roundsPlayed?: number
  primaryByRound?: BySide<number[]>
  secondaryEvents?: SecondaryEvent[]
  cpLog?: CpLogEntry[]
  destroyedLog?: DestroyedLogEntry[]
  armyChoices?: ArmyChoicePick[]
  /** Each side's time in milliseconds. */
  clock?: BySide<number>

  /** The other player's last points are still to come from their phone. */
  awaitsOpponent?: true
  /**
   * The other player's last points have arrived, and follow that player's corrections until the scores are set here.
   * "conceded": so does their concession.
   */
  followsOpponent?: true | 'conceded'
  /**
   * For a linked battle: how many rounds were played until this phone ended it, or heard that the other one had left.
   */
  linkedRounds?: number
  /** Whether the player's army has earned the points for being painted, even if the scores were changed since. */
  battleReady?: boolean
  reconciledAt?: string
  disputeDismissedAt?: string
  /** The event's organizer has said how it ended: the other phone may not have heard of it yet. */
  organizerRuled?: true
  title?: string
  notes?: string
  /** Times at which the notes were changed. They show whether one version of the notes is based on another. */
  noteEdits?: string[]
  /** When the scores were last set after the end. It shows which device's version has the later scores. */
  scoredAt?: string
}

/** A unit ability that gives command points when the player claims it. */
export interface CpClaim {
  unit: string
  ability: string
  amount: number
  text: string
  windows?: PhaseWindow[]
  /** The piece of wargear that gives it. */
  battlegear?: string
  /** The unit's name, id and list in the army. */
  name: string
  uid: string
  list?: string
}
