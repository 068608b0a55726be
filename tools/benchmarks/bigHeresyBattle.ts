/*
 * Plays a battle forward from a new session with a long log, and keeps the state before each
 * change. Both sides field the same force, told apart only by the roster id. The changes alternate
 * between pinning a unit and advancing the battle, each applied to the result of the previous one.
 */
import { type HH3BattleSession, hh3LogLine } from '@/hh3/battle/records'
import { advance, newSession, setCondition } from '@/hh3/battle/session'
import { battleUnits } from '@/hh3/battle/units'
import type { HH3Data } from '@/hh3/data/records'
import { phrase } from '@/i18n/phrase'
import { bigForce } from './bigForce'

const LINES = 500
const STEPS = 80

/**
 * A Horus Heresy battle between two forces of 30 units, late in its last turn, with its state before each of the last
 * steps.
 */
export function bigHeresyBattle(data: HH3Data): { session: HH3BattleSession; steps: HH3BattleSession[] } {
  const force = { ...bigForce(data, 30), pointsLimit: 3500 }
  let session = newSession(
    data,
    [
      { ...force, id: 'a' },
      { ...force, id: 'b' },
    ],
    0,
    data.battle!.missions![0]!,
  )
  const units = ([0, 1] as const).flatMap((side) => battleUnits(data, force, side))
  // The log goes through the units of both sides in turn and starts again at the first when it
  // runs out.
  const log = Array.from({ length: LINES }, (_, at) =>
    hh3LogLine(
      phrase('{unit} gains {status}.', { unit: { tg: units[at % units.length]!.label }, status: 'Pinned' }),
    ),
  )
  session = { ...session, log }
  const steps: HH3BattleSession[] = []
  for (let step = 0; step < STEPS; step++) {
    steps.push(session)
    // Even steps pin a unit and odd steps advance, so 80 steps make 40 of each.
    const next =
      step % 2 ? advance(data) : setCondition(units[step % units.length]!.key, { statuses: ['pinned'] })
    // The state was stored before this change, so the session returned at the end is not itself
    // among the steps.
    session = next(session)
  }
  return { session, steps }
}
