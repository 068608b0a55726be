import { groupBy } from '@/basics/grouping'
import { remember } from '@/basics/remember'
import type { Side } from '@/battle/sides'
import type { BattlePosition, CpLogEntry } from '../../records'
import { cpTotal, type Ledger, STRATAGEM, stratagemNameOf } from '../ledger'
import type { StratagemContext, StratagemRules } from './stratagemVerdicts'

/** Which stratagems a side has used, and when. Each button of a phase asks, so the ledger is read once. */

const usesBySide = remember((ledger: Ledger) =>
  groupBy(
    ledger.filter(
      ({ kind, undone, reason }) => kind === 'stratagem' && !undone && reason.startsWith(STRATAGEM),
    ),
    ({ side }) => side,
  ),
)

const totals = remember((ledger: Ledger) => ({
  me: cpTotal(ledger, 'me'),
  opponent: cpTotal(ledger, 'opponent'),
}))

export const cpHeld = (ledger: Ledger, side: Side): number => totals(ledger)[side]

const isInTurn = (use: CpLogEntry, at: BattlePosition) => use.round === at.round && use.turn === at.activeTurn
const isInPhase = (use: CpLogEntry, at: BattlePosition) => isInTurn(use, at) && use.phase === at.phase

export type UsesSoFar = Pick<
  StratagemContext,
  'usedThisPhase' | 'usedThisTurn' | 'usedThisRound' | 'usedThisBattle'
>

export function stratagemUsesAt(ledger: Ledger, side: Side, name: string, at: BattlePosition): UsesSoFar {
  const uses = (usesBySide(ledger).get(side) ?? []).filter((use) => stratagemNameOf(use) === name)
  return {
    usedThisPhase: uses.some((use) => isInPhase(use, at)),
    usedThisTurn: uses.some((use) => isInTurn(use, at)),
    usedThisRound: uses.some((use) => use.round === at.round),
    usedThisBattle: uses.length > 0,
  }
}

/** No stratagem is used twice in a phase, whatever else limits it. */
export const isSpent = (uses: UsesSoFar, limit: StratagemRules['limit']): boolean =>
  uses.usedThisPhase ||
  (limit === 'turn' && uses.usedThisTurn) ||
  (limit === 'round' && uses.usedThisRound) ||
  (limit === 'battle' && uses.usedThisBattle)

/** The stratagem that the unit has had in that phase: it can have one. */
export function stratagemOnUnit(
  ledger: Ledger,
  side: Side,
  unit: string,
  at: BattlePosition,
): string | undefined {
  const use = usesBySide(ledger)
    .get(side)
    ?.find((other) => other.unit === unit && isInPhase(other, at))
  return use && stratagemNameOf(use)
}
