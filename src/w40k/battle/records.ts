import type { GameResult } from '@/basics/gameResult'
import type { BySide, Side } from '@/battle/sides'
import type { Phrase } from '@/i18n/phrase'
import type { PhaseId, PhaseWindow } from '@/w40k/data/phases'
import type { EditionId } from '@/w40k/data/records'
import type { ArchivedList } from '@/w40k/lists/archive'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { Roster } from '@/w40k/lists/records'
import type { UnitMark } from '@/w40k/lists/unitMarks'

/** A battle as the device keeps it: the running one (`BattleSession`) and those of the log (`BattleRecord`). */

export interface BattlePosition {
  /** 1 to 5. */
  round: number
  activeTurn: Side
  phase: PhaseId
}

// A battle's moments as its logs name them.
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
  /** Where the battle stood when a use was entered for an earlier position. */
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
  /** The ledger entry that paid the discard with a command point. */
  discardCpId?: string
  /** The ledger entry of the New Orders that discarded or dealt this card. */
  newOrdersId?: string
  /** On a card swapped away, and on the one that came for it. */
  swapId?: string
  swapDrawId?: string
  /** The card's swap was declined or taken back, so it isn't offered again. */
  swapKept?: boolean
  choice?: string
  /** What the other phone has answered last, so that its old answer doesn't undo a correction. */
  answered?: string
  /** When that was, by their clock. Earlier versions don't tell it. */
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
  /** False where the mark was taken back. */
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

/** Ties a battle to a round of one of the player's own tournament runs. */
/** A tournament as its player keeps it. Its games carry a `TournamentTag`. */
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

/** What a battle is tagged with when it belongs to an event. */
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
  /** The fields that it changes here, and their values: null clears. */
  fields: [string, unknown][]
}

/** A choice that this phone made for a card of the other phone's player. */
export interface PeerChoice {
  name: string
  /** The event of the card that was open then. */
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
  /** The battle's identity. */
  startedAt: string
  /** That of the player's list; absent for the 11th. */
  edition?: EditionId

  rosterId?: string
  rosterName?: string
  /** The player's own list as it was when it was deleted. While the device has it, that one counts. */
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
  /** The phone whose proposal a linked battle began with. */
  proposer?: string

  /** Present while the phones are linked; `linkRoomCode` keeps it afterwards. */
  roomCode?: string
  linkRoomCode?: string
  /** So many rounds were played until the link was closed. */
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
  /** That of the other phone, while linked. */
  oppTracking?: 'manual'
  /** In linked doubles, once a phone of the other pair was heard: whether it has played on. It may be away since. */
  oppTracked?: boolean
  battlePoints?: true
  firstTurn: Side
  defender?: Side

  secondaryMode?: SecondaryMode
  /** Absent: as the player's own. */
  oppSecondaryMode?: SecondaryMode
  manualDraws?: true
  oppManualDraws?: boolean
  secondaries?: string[]
  deck?: string[]
  oppSecondaries?: string[]
  oppDeck?: string[]
  secondaryEvents: SecondaryEvent[]
  /**
   * The ids of this side's units, in the order by which picks for cards tell their places: that of the army as
   * the other phone has it, or else of the list as the first one was made. The list may have changed since. It stays on
   * this phone.
   */
  pickOrder?: string[]
  peerChoices?: PeerChoice[]

  /** The furthest position reached; absent fields are those of the current one. */
  maxRound?: number
  maxTurn?: Side
  maxPhase?: PhaseId
  /**
   * From where on the other phone has led the battle, and the cards held then: what has fallen due since, the tracker
   * has still to ask for. It stays on this phone.
   */
  unaskedFrom?: BattlePosition & { hand: string[] }
  dismissedTriggers: string[]

  me: SideScore
  opponent: SideScore
  /** Points of round 1 first. */
  primaryByRound: BySide<number[]>
  /**
   * The same as it was entered, where that is more than the battle gives: what doesn't count now will, once another round
   * is corrected. It stays on this phone.
   */
  primaryEntered?: Partial<BySide<number[]>>
  cpLog: CpLogEntry[]
  /**
   * What is ticked on scoring forms whose score does not tell it, by form. One without ticks was answered, too, and is
   * not asked again. It stays on this phone.
   */
  ticks?: Readonly<Record<string, TickCounts>>
  /**
   * What each scoring window of a round has given, by `windowKey`, and what was typed in for a whole round. It stays on this
   * phone.
   */
  windowPoints?: Readonly<Record<string, number>>

  deadCpUnits?: BySide<UnitMark[]>
  modelsLost?: Partial<BySide<ModelLossMap>>
  destroyedLog?: DestroyedLogEntry[]
  armyChoices?: ArmyChoicePick[]
  spawned?: SpawnedUnit[]
  conceded?: Side
  /** The id that its record will have, also where two windows end the battle at once. */
  recordId?: string
  /** The id of its record: its end has been taken back. The next one changes that record. */
  endedAs?: string
  /** What was chosen for the next battle before this one was gone on with. */
  prepared?: object
  setupAsk?: SetupAsk
  /** A correction of the setup that the other phone was too far away to hear of, as it will be asked. */
  unsentSetup?: unknown
  /** The list that the other player knows of, or none, once another one was picked while they couldn't be asked. */
  agreedList?: string
}

/** Laid over a session: a field that is present without a value is cleared. */
export type SessionPatch = { [Field in keyof BattleSession]?: BattleSession[Field] | undefined }

export type BattleResult = GameResult

/** A battle of the log. */
export interface BattleRecord extends EventTags {
  id: string
  /** Local calendar dates: when it ended, or as entered, and when it began. */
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
  /** The names of its units by uid: their Crusade force knows by these who fought. */
  myUnits?: Record<string, string>
  opponentFactionId: string
  opponentDetachments?: string[]
  opponentList?: ArchivedList
  opponentListPrivate?: true
  /** What the record held before a list was attached after the game. */
  opponentListAdded?: { factionId: string; detachments?: string[] }
  doubles?: true
  myPartnerFactionId?: string
  opponentPartnerFactionId?: string

  tournament?: TournamentTag
  /** One of the community's venues; its name is kept beside it. */
  venueId?: string
  venueName?: string
  organizerKind?: 'me' | 'friend' | 'club'
  /** Of the player or the club. */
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
   * They have come, and change with what that player corrects there, until the scores are set here. "conceded": so does
   * that they have conceded.
   */
  followsOpponent?: true | 'conceded'
  /** Of a linked battle: so many rounds were played until this phone ended it, or heard that the other one had left. */
  linkedRounds?: number
  /** Whether the player's army has earned the points of a painted one, whatever the scores were set to since. */
  battleReady?: boolean
  reconciledAt?: string
  disputeDismissedAt?: string
  /** The event's organizer has said how it ended: the other phone may not have heard of it yet. */
  organizerRuled?: true
  title?: string
  notes?: string
  /** The times at which the notes were changed, by which two versions of them are told from one and its forerunner. */
  noteEdits?: string[]
  /** When the scores were last set after the end, by which those of another device's version are told to be older. */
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
