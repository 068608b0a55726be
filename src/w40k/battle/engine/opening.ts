/*
 * Builds the opening state of a battle and can move the first turn to the other side later.
 * openBattle passes the set-up session through the adjustments of its game type, adds the pick
 * order and derives both command point totals from one ledger. correctFirstTurn works on a running
 * battle and returns a patch that leads back to the Command phase of round 1.
 */
import { withFields } from '@/basics/fields'
import { shuffle } from '@/basics/shuffle'
import type { Side } from '@/battle/sides'
import { isManualTracking } from '@/prefs/trackingMode'
import { SECONDARY_MISSIONS } from '@/w40k/data/missions'
import type { Roster } from '@/w40k/lists/records'
import type { BattleSession, CpLogEntry, SecondaryEvent, SessionPatch } from '../records'
import {
  dealTurnCards,
  manualDrawsFor,
  newSecondaryEvent,
  openingHand,
  secondaryModeFor,
} from '../rules/cards/secondaryDeck'
import { startingCpLog } from '../rules/formats/crusade'
import { patrolOpening } from '../rules/formats/patrolBattle'
import { cpTotal } from '../rules/ledger'
import { asUnlinked, type Battle, isLinked, ledgerPatch } from './battle'
import { pickOrderPatch } from './choices'
import { ledgerWithTurnCp } from './commandPhase'
import { IDLE_LINK } from './link'

// Opens a battle, and starts it again if the other side turns out to go first.

const BOTH: readonly Side[] = ['me', 'opponent']

/** King of the Colosseum is played with Tactical secondaries only, and never as doubles. */
function kotcOpening(session: BattleSession): BattleSession {
  if (session.gameType !== 'kotc') return session
  // In doubles the battle goes on without this game type, so the two fields that belong to it are
  // cleared along with it.
  if (session.doubles)
    return withFields(session, { gameType: undefined, twistRollOff: undefined, kotcTable: undefined })
  // On a linked phone the opponent's side is left out, so this phone neither shuffles a deck nor
  // deals a hand for it.
  const fixed = BOTH.filter(
    (side) => secondaryModeFor(session, side) === 'fixed' && !(side === 'opponent' && isLinked(session)),
  )
  if (!fixed.length) return session
  const fields: Partial<BattleSession> = { secondaryMode: 'tactical', oppSecondaryMode: undefined }
  const events: SecondaryEvent[] = [...session.secondaryEvents]
  for (const side of fixed) {
    const whole = shuffle(SECONDARY_MISSIONS)
    // Only the side that goes first gets a hand now. The other side, or one that draws by hand,
    // keeps the whole shuffled deck and an empty hand, so it adds no events below.
    const dealt = session.firstTurn === side && !manualDrawsFor(session, side)
    const { hand, deck } = dealt ? openingHand(whole) : { hand: [], deck: whole }
    Object.assign(
      fields,
      side === 'me' ? { deck, secondaries: hand } : { oppDeck: deck, oppSecondaries: hand },
    )
    events.push(...hand.map((name) => newSecondaryEvent(side, name, 1)))
  }
  return withFields(session, { ...fields, secondaryEvents: events })
}

/** Opens a battle that has been set up, and adds the command points of its first Command phase. */
export function openBattle(setUp: BattleSession, roster?: Roster): BattleSession {
  // The order matters: patrolOpening gets the session after kotcOpening may have dropped the game
  // type or dealt new cards.
  const session = patrolOpening(kotcOpening(setUp), roster)
  const { firstTurn } = session
  const start = isManualTracking(session) ? [] : startingCpLog(session.crusadeGame)
  const alone = asUnlinked({ session, roster, link: IDLE_LINK })
  const cpLog = ledgerWithTurnCp(alone, { round: 1, activeTurn: firstTurn }, start)
  return {
    ...session,
    ...pickOrderPatch({ session, roster, link: IDLE_LINK }),
    cpLog,
    me: { ...session.me, cp: cpTotal(cpLog, 'me') },
    opponent: { ...session.opponent, cp: cpTotal(cpLog, 'opponent') },
  }
}

/** Gives the first turn to the other side after all. Command points that were already added stay. */
export function correctFirstTurn(
  battle: Battle,
  firstTurn: Side,
  ledger: CpLogEntry[] = battle.session.cpLog,
): SessionPatch {
  // The helpers below read the turn from the battle they are given, so they need a copy that
  // already has the new first turn.
  const session: BattleSession = { ...battle.session, firstTurn, activeTurn: firstTurn }
  const corrected = { ...battle, session }
  // A linked phone deals only for its own player: if the opponent now goes first, the patch
  // contains no cards.
  const deals = !isLinked(session) || firstTurn === 'me'
  return {
    firstTurn,
    activeTurn: firstTurn,
    phase: 'command',
    maxRound: 1,
    maxTurn: firstTurn,
    maxPhase: 'command',
    dismissedTriggers: [],
    ...ledgerPatch(corrected, ledgerWithTurnCp(corrected, { round: 1, activeTurn: firstTurn }, ledger, [])),
    ...(deals && dealTurnCards(session, firstTurn, 1)),
  }
}
