/*
 * Times both directions of the exchange between two phones: writing one's state as text, and
 * taking over the text of the other. The receiving session first adopts a full state, so the last
 * measurement shows the usual case, in which only one row is new.
 */
import { type Battle, NO_SESSION } from '@/w40k/battle/engine/battle'
import { IDLE_LINK } from '@/w40k/battle/engine/link'
import { adoptState } from '@/w40k/battle/link/adopt'
import { normalizeLiveState } from '@/w40k/battle/link/readers'
import { liveSnapshot } from '@/w40k/battle/link/snapshot'
import type { BattleSession, CpLogEntry } from '@/w40k/battle/records'
import { applySessionPatch } from '@/w40k/battle/rules/sessionPatch'
import type { Side } from '../../src/battle/sides'
import { timeEach } from './time'

/**
 * Declared for the type checker only. The runtime has to provide print.
 */
declare const print: (text: string) => void

// Measures exchanging the state between two linked phones in round 5, each with 300 ledger rows of its own.

const row = (side: Side, at: number): CpLogEntry => ({
  id: `cp-mb2x${at}-a-1234`,
  at: '2026-03-01T10:00:00.000Z',
  undone: false,
  side,
  delta: -1,
  reason: 'Stratagem: Command Re-roll',
  kind: 'stratagem',
  round: 1 + (at % 5),
  turn: 'me',
  phase: 'shooting',
  unit: 'Intercessor Squad',
})
/**
 * Every phone logs its own rows under "me", so both sessions here hold 300 rows of that side.
 */
const phone = (firstTurn: Side): BattleSession => ({
  ...NO_SESSION,
  roomCode: 'ROOM',
  round: 5,
  firstTurn,
  activeTurn: firstTurn,
  defender: 'me',
  cpLog: Array.from({ length: 300 }, (_, at) => row('me', at)),
})

const theirs = phone('me')
const text = JSON.stringify(liveSnapshot(theirs))
print(`one state: ${Math.round(text.length / 1024)} kB`)
timeEach('making a state', 50, () => JSON.stringify(liveSnapshot(theirs)))

/**
 * Goes the way of a received message: parse the text, normalize it, work out the patch and apply
 * it. The text must be a valid state, as an empty result from the normalizing is not handled.
 */
const take = (session: BattleSession, received: string): BattleSession => {
  const battle: Battle = { session, link: IDLE_LINK }
  return applySessionPatch(session, adoptState(battle, normalizeLiveState(JSON.parse(received))!))
}
/**
 * The first turn is "opponent" here because the other phone calls the same turn "me".
 */
const known = take(phone('opponent'), text)
/**
 * Row 300 follows the last known row, 299, so its id is new. Every run starts again from the same
 * known session.
 */
const next = JSON.stringify(liveSnapshot({ ...theirs, cpLog: [...theirs.cpLog, row('me', 300)] }))
timeEach('taking over a state with one new row', 50, () => take(known, next))
