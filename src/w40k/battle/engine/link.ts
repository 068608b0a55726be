import type { Side } from '@/battle/sides'
import type { Phrase } from '@/i18n/phrase'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { BattlePosition, BattleSession, GameType, LayoutLetter, SessionPatch } from '../records'
import { scoringWindowKey } from '../rules/cards/primaryWindows'
import { cardTurnKey } from '../rules/cards/scoringWindows'
import { rebuildOpponentCards } from '../rules/cards/secondaryDeck'
import { roundSecondaries } from '../rules/cards/secondaryRounds'
import { battlePositionOf, earlierPositions, highWaterOf } from '../rules/positions'

/** A change of the setup, as sent to the other phone. Sides are those of the phone that sends it. */
export interface SetupWire {
  /** Fields of the sending phone's player, who is the opponent on the receiving phone. */
  mine?: {
    army?: SharedArmy
    /** The player's list before the change. In doubles, it shows which opponent the change is from. */
    replaces?: { listId?: string; name?: string }
    name?: string
    factionId?: string
    battleReady?: boolean
    disposition?: string
    primaryMission?: string
    opponentPrimaryMission?: string
  }
  /** Fields that both players share; null clears one. */
  shared?: {
    pointsLimit?: number
    gameType?: GameType | null
    kotcTable?: 'colosseum' | 'other'
    twist?: string | null
    terrainLayout?: LayoutLetter
    defender?: Side
  }
  firstTurn?: Side
}

/** A change that the other phone's player has to agree to. */
export interface BattleChangeRequest {
  id: string
  /** `rewind` asks to go to another phase, earlier or later. `setup` asks to change what was set up. */
  kind: 'rewind' | 'setup'
  title: string
  from: string
  lines: readonly string[]
  /** The same `title` and `lines`, but translatable by the other phone. */
  said?: { title: Phrase; lines: Phrase[] }
  /** The position that a rewind goes to, from the asking phone's point of view. */
  position?: BattlePosition
  setup?: SetupWire
}

/** A player's answer to a `BattleChangeRequest` from the other phone. */
export interface Verdict {
  id: string
  approved: boolean
  /** The requested first turn, if the other phone was able to apply it. */
  firstTurn?: Side
}

/** The engine's link to a second phone that follows the battle: its state, and what can be sent to it. */
export interface BattleLink {
  /** Whether the other phone is connected. */
  connected: boolean
  channelUp: boolean
  relinking: boolean
  /** Whether the other phone has been gone for so long that this one may also advance its turns. */
  handBack: boolean
  incomingRequest?: BattleChangeRequest
  outgoingRequest?: BattleChangeRequest
  outgoingDeclined: boolean
  /** Events on the link, oldest first. */
  log?: readonly string[]
  /** Asks the other player; `approved` runs once they agree. */
  propose(request: BattleChangeRequest, approved: (verdict: Verdict) => void): void
  answerRequest(approved: boolean): void
  clearOutgoing(): void
  reconnect(): void
  /**
   * Tells the other phone that the battle has ended here. If `isAbandoned`, this player hasn't entered their last
   * points.
   */
  notifyEnd(isAbandoned?: boolean): void
  notifyConcede(): void
  notifySolo(): void
}

const nothing = () => {}

/** The link of a battle on a single phone. */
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

/** Closes the link: the battle continues on this phone alone, which tracks both players from now on. */
export const unlinkPatch = (session: BattleSession): SessionPatch => ({
  roomCode: undefined,
  linkRoomCode: session.roomCode,
  linkedRounds: highWaterOf(session).round,
  setupAsk: undefined,
  unsentSetup: undefined,
  ...rebuildOpponentCards(session),
})

/** Marks the opponent's scores up to `reached` as entered, so that this phone doesn't ask for them. */
export function opponentAnsweredPatch(session: BattleSession, reached: BattlePosition = session) {
  const side = 'opponent'
  const ticks = { ...session.ticks }
  const last = battlePositionOf(reached)
  for (const { round, activeTurn, phase } of [last, ...earlierPositions(last, session.firstTurn)]) {
    const isTheirs = activeTurn === side
    if (isTheirs && phase === 'movement') ticks[scoringWindowKey({ round, side, window: 'command' })] ??= {}
    if (phase !== 'end') continue
    if (isTheirs) ticks[scoringWindowKey({ round, side, window: 'turn' })] ??= {}
    for (const { name } of roundSecondaries(session, round, side))
      ticks[cardTurnKey({ side, round, name }, activeTurn)] ??= {}
  }
  return { ticks }
}
