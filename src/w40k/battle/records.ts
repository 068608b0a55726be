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

export type CpLogEntryKind =
  'turn' | 'ability' | 'discard' | 'stratagem' | 'undo' | 'primary' | 'secondary' | 'change' | 'manual'

/** An entry of the command-point ledger. Entries are added, never taken out; an undone one counts for nothing. */
export interface CpLogEntry {
  id: string
  /** ISO time at which the entry was made or last changed. */
  at: string
  undone: boolean
  side: Side
  delta: number
  /**
   * What the entry is for, in fixed English wording such as "Stratagem: Grenade", which is translated when it is shown.
   */
  reason: string
  kind: CpLogEntryKind
  round: number
  turn?: Side
  phase?: PhaseId
  /** The unit that a stratagem was used on, or that used a limited ability. */
  unit?: string
  uid?: string
  /** The teammate who used the stratagem or ability from a linked phone. */
  by?: string
  /** Round, turn and phase in which the player made the entry, if that was later than the moment it counts for. */
  recordedIn?: Moment
  vp?: number
  /** Id of the entry that this one undoes or redoes. For a card swap, its `swapId`. */
  refId?: string
  said?: Phrase
}

/**
 * A secondary card that was drawn or scored; drawing it again makes a new event. The card is active until it is scored
 * or discarded.
 */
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
  /**
   * The last choice that the other player sent for this card. If it arrives again, it doesn't undo a correction made
   * here.
   */
  answered?: string
  /**
   * When the other player made the pick stored in `answered`, by their phone's clock. Missing from earlier versions.
   */
  answeredAt?: string
}

export interface ArmyChoicePick extends Moment {
  side: Side
  /** In doubles: the teammate's name, if the option was picked for the teammate's army. */
  owner?: string
  /** Name of the teammate who made the pick on their own phone. */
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
  /** False if the unit is no longer marked as destroyed. */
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
  /** Command points: the sum of the side's ledger entries, without undone ones. */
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
export interface PendingSetupChange {
  id: string
  firstTurn?: Side
  /** The battle's fields that the correction changes on this phone, with their new values; null clears a field. */
  fields: [string, unknown][]
}

/** A choice that this phone made for a card of the other phone's player. */
export interface PeerChoice {
  name: string
  /** Id of the `SecondaryEvent` for which the choice was made: the card can be drawn several times. */
  event?: string
  choice: string
  at: string
}

/** How often each line of a scoring form is ticked, by `scoringLineKey`. */
export type ScoringTickCounts = Readonly<Record<string, number>>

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
   * A copy of the player's list, stored when the list is deleted, or when the battle is resumed after its end. It is
   * used only if the device no longer has the list itself, or in a resumed Crusade battle.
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
   * In doubles: whether the opponents' phone has ever shown any progress or points. Absent until it has sent its state.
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
  /** Ids of the player's units. Picks for cards refer to a unit by its index here, so units keep their places. */
  pickOrder?: string[]
  peerChoices?: PeerChoice[]

  /**
   * The latest round, turn and phase reached, even if the players have gone back since. If absent, the current ones.
   */
  maxRound?: number
  maxTurn?: Side
  maxPhase?: PhaseId
  /**
   * The battle's position and the player's cards before the other phone moved the battle to a new turn. From these, the
   * app finds the scores that it still has to ask the player for. Stays on this phone.
   */
  unaskedFrom?: BattlePosition & { hand: string[] }
  dismissedTriggers: string[]

  me: SideScore
  opponent: SideScore
  /** Points of round 1 first. */
  primaryByRound: BySide<number[]>
  /**
   * Primary points of each round before the battle's limit cut them. Corrections start from these. They stay on this
   * phone.
   */
  primaryEntered?: Partial<BySide<number[]>>
  cpLog: CpLogEntry[]
  /**
   * Ticks on scoring forms, by form. Even an empty entry marks its form as answered, so that its score no longer counts
   * as due. The ticks stay on this phone.
   */
  ticks?: Readonly<Record<string, ScoringTickCounts>>
  /** Primary points by scoring window, or by round if typed for the whole round. They stay on this phone. */
  windowPoints?: Readonly<Record<string, number>>

  deadCpUnits?: BySide<UnitMark[]>
  modelsLost?: Partial<BySide<ModelLossMap>>
  destroyedLog?: DestroyedLogEntry[]
  armyChoices?: ArmyChoicePick[]
  spawned?: SpawnedUnit[]
  conceded?: Side
  /** The id that the battle's record will have, even if two windows end the battle at once. */
  recordId?: string
  /** The id of the battle's record, if its end has been undone. Ending it again updates that record. */
  endedAs?: string
  /** The choices for the next battle, put aside when this one was resumed. */
  prepared?: object
  setupAsk?: PendingSetupChange
  /** A correction of the setup made while the other phone was away: the request to send once it is back. */
  unsentSetup?: unknown
  /**
   * Id of the old list, which the other phone shows until its player agrees to the new one. Empty if there was none.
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
  /** The player's list with its whole loadouts and attachments, as a share code. */
  myListCode?: string
  /** Unit names by uid. From these, the Crusade force knows which units fought. */
  myUnits?: Record<string, string>
  opponentFactionId: string
  opponentDetachments?: string[]
  opponentList?: ArchivedList
  opponentListPrivate?: true
  /** Set once the player adds the opponent's list to a logged game. Removing the list restores these values. */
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
  /** The Crusade force to which the battle's outcome was added, and when. */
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
  /** Time that each side has used, in milliseconds. */
  clock?: BySide<number>

  /** The other player's last points are still to come from their phone. */
  awaitsOpponent?: true
  /**
   * The opponent's phone can change their points until this player edits the scores. "conceded": it can also take back
   * their concession.
   */
  followsOpponent?: true | 'conceded'
  /**
   * For a linked battle: how many rounds were played until this phone ended it, or heard that the other one had left.
   */
  linkedRounds?: number
  /** Whether the player's army was Battle Ready, that is, painted. In doubles: both armies. */
  battleReady?: boolean
  reconciledAt?: string
  disputeDismissedAt?: string
  /** The event's organizer has decided the result. The other phone may not know that yet. */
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
  /** The piece of wargear that gives the unit this ability. */
  battlegear?: string
  /** The unit's name in the army list. `uid` and `list` tell units of the same name apart. */
  name: string
  uid: string
  list?: string
}
