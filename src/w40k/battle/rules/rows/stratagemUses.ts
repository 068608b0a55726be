import { groupBy } from '@/basics/grouping'
import { memoize } from '@/basics/memoize'
import type { Side } from '@/battle/sides'
import type { BattlePosition } from '../../records'
import { cpTotal, type Ledger, STRATAGEM_PREFIX, stratagemNameOf } from '../ledger'
import { isInPhase, STRATAGEM_LIMIT_KINDS, STRATAGEM_LIMITS, type StratagemLimit } from './stratagemLimits'

// Which stratagems a side has used, and when. Cached, since every button of a phase needs it.

const usesBySide = memoize((ledger: Ledger) =>
  groupBy(
    ledger.filter(
      ({ kind, undone, reason }) => kind === 'stratagem' && !undone && reason.startsWith(STRATAGEM_PREFIX),
    ),
    ({ side }) => side,
  ),
)

const totals = memoize((ledger: Ledger) => ({
  me: cpTotal(ledger, 'me'),
  opponent: cpTotal(ledger, 'opponent'),
}))

export const cpHeld = (ledger: Ledger, side: Side): number => totals(ledger)[side]

/**
 * Checks the side's uses of a stratagem against every kind of limit (once per battle, round, turn or phase), and
 * returns those reached. The caller picks the limits that apply to the stratagem.
 */
export function stratagemLimitsReached(
  ledger: Ledger,
  side: Side,
  name: string,
  at: BattlePosition,
): ReadonlySet<StratagemLimit> {
  const uses = (usesBySide(ledger).get(side) ?? []).filter((use) => stratagemNameOf(use) === name)
  return new Set(
    STRATAGEM_LIMIT_KINDS.filter((limit) => uses.some((use) => STRATAGEM_LIMITS[limit].counts(use, at))),
  )
}

/** The limit that keeps a stratagem from being used again, if any. */
export const blockingLimit = (
  reached: ReadonlySet<StratagemLimit>,
  limit: StratagemLimit,
): StratagemLimit | undefined => ([limit, 'phase'] as const).find((each) => reached.has(each))

/** The first stratagem used on the unit in the given phase. */
export function stratagemUsedOnUnit(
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
