import { currentClock, followPhase, pauseClock } from '@/battle/clockStore'
import type { Side } from '@/battle/sides'
import type { HH3BattleState } from './battleStore'
import type { HH3Side, HH3TurnState } from './records'
import { position } from './turns'

export const activeClockSide = ({ activeSide }: HH3TurnState, ownSide: HH3Side): Side =>
  activeSide === ownSide ? 'me' : 'opponent'

/** Identifies the phase. Whenever it changes, a running clock switches to the side whose turn it is. */
export const clockPhaseKey = (turn: HH3TurnState): string =>
  `${turn.battleTurn}:${turn.activeSide}:${position(turn).phase}`

/**
 * Keeps the clock in step with the battle whatever page is open, since the other player may pass the turn from another
 * phone.
 */
export function syncClockWithBattle({ session, ownSide }: Pick<HH3BattleState, 'session' | 'ownSide'>): void {
  const clock = currentClock()
  if (!session || clock?.battle !== session.id) return
  const { id, turn } = session
  if (!turn.over) followPhase(id, clockPhaseKey(turn), activeClockSide(turn, ownSide))
  else if (clock.running) pauseClock(id)
}
