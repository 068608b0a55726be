import type { Side } from '@/battle/sides'
import type { Phrase } from '@/i18n/phrase'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { BattlePosition, BattleSession, GameType, LayoutLetter, SessionPatch } from '../records'
import type { PrimaryTiming } from '../rules/primaryMissions'
import { windowPointsReplaced } from '../rules/primaryWindows'
import { takeOverCards } from '../rules/secondaryDeck'

/** A change of the setup as it travels. Sides are those of the phone that sends it. */
export interface SetupWire {
  /** What it says of its own player, who is the opponent where it arrives. */
  mine?: {
    army?: SharedArmy
    /** The list that the army takes the place of. */
    replaces?: { listId?: string; name?: string }
    name?: string
    factionId?: string
    battleReady?: boolean
    disposition?: string
    primaryMission?: string
    opponentPrimaryMission?: string
  }
  /** What holds for both players; null clears. */
  shared?: {
    pointsLimit?: number
    gameType?: GameType | null
    kotcTable?: 'colosseum' | 'other'
    twist?: string | null
    terrainLayout?: LayoutLetter
  }
  firstTurn?: Side
}

/** What the other phone's player has to agree to. */
export interface BattleChangeRequest {
  id: string
  /** To go back to an earlier phase, or to change what was set up. */
  kind: 'rewind' | 'setup'
  title: string
  from: string
  lines: readonly string[]
  /** Title and lines for a reader of another language. */
  said?: { title: Phrase; lines: Phrase[] }
  /** Where a rewind leads, seen from the phone that asks. */
  position?: BattlePosition
  setup?: SetupWire
}

/** The other player's answer. */
export interface Verdict {
  id: string
  approved: boolean
  /** The first turn that was asked for, where their phone could follow it. */
  firstTurn?: Side
}

/** What the engine knows of a second phone that follows the battle, and tells it. */
export interface BattleLink {
  /** The other phone is there. */
  connected: boolean
  channelUp: boolean
  relinking: boolean
  /** It has been gone for so long that this phone may move its turns too. */
  handBack: boolean
  incomingRequest?: BattleChangeRequest
  outgoingRequest?: BattleChangeRequest
  outgoingDeclined: boolean
  /** What happened on the link, the oldest first. */
  log?: readonly string[]
  /** Asks the other player; `approved` runs once they agree. */
  propose(request: BattleChangeRequest, approved: (verdict: Verdict) => void): void
  answerRequest(approved: boolean): void
  clearOutgoing(): void
  reconnect(): void
  /** `isAbandoned`: nothing of this battle is kept here, and its last points were not entered. */
  notifyEnd(isAbandoned?: boolean): void
  notifyConcede(): void
  notifySolo(): void
}

const nothing = () => {}

/** Of a battle on one phone. */
export const IDLE_LINK: BattleLink = {
  connected: false,
  channelUp: false,
  relinking: false,
  handBack: false,
  outgoingDeclined: false,
  propose: nothing,
  answerRequest: nothing,
  clearOutgoing: nothing,
  reconnect: nothing,
  notifyEnd: nothing,
  notifyConcede: nothing,
  notifySolo: nothing,
}

/** Their points came as those of the round, with all that their phone has asked for in this turn. */
function scoredThere(session: BattleSession) {
  const { round, activeTurn, phase } = session
  const asked: PrimaryTiming[] = phase === 'end' ? ['command', 'turn'] : ['command']
  const isTheirs = activeTurn === 'opponent' && phase !== 'command'
  return windowPointsReplaced(session, { round, side: 'opponent' }, isTheirs ? asked : [])
}

/**
 * The battle goes on with this phone alone, which keeps both players from now on. `isThere`: the other phone was, and has
 * asked its player for what fell due.
 */
export const closedLink = (session: BattleSession, isThere: boolean): SessionPatch => ({
  roomCode: undefined,
  linkRoomCode: session.roomCode,
  turnOrderAsk: undefined,
  unsentSetup: undefined,
  windowPoints: isThere ? scoredThere(session) : session.windowPoints,
  ...takeOverCards(session),
})
