import type { Side } from '@/battle/sides'
import { flip } from '@/battle/sides'
import { isManualTracking } from '@/prefs/trackingMode'
import { isMarkedDead } from '@/w40k/lists/unitMarks'
import type { BattlePosition, CpLogEntry } from '../records'
import { bonusUsed, pushCp } from '../rules/ledger'
import { battleCommandPhaseSources, type CpSource, sumCp } from '../rules/rows/cpSources'
import { type Battle, isLinked } from './battle'

// Gives players the command points of a Command phase. A linked phone gives them only to its own player, unless the
// battle is passed through `asUnlinked`.

const paidSides = ({ session }: Battle): readonly Side[] => (isLinked(session) ? ['me'] : ['me', 'opponent'])

/**
 * The ledger with the command points that a new turn brings: one for each of `pointSides`, and those that units give.
 */
export function ledgerWithTurnCp(
  battle: Battle,
  { round, activeTurn }: Pick<BattlePosition, 'round' | 'activeTurn'>,
  ledger: CpLogEntry[] = battle.session.cpLog,
  pointSides = paidSides(battle),
): CpLogEntry[] {
  const { session, roster } = battle
  if (isManualTracking(session)) return ledger
  const sources = battleCommandPhaseSources(session, roster)

  /** Adds the command points that units give, unless the side has already gained a bonus command point this round. */
  function payBonus(
    paid: CpLogEntry[],
    side: Side,
    given: readonly CpSource[] = sources[side],
  ): CpLogEntry[] {
    const living = given.filter((source) => !isMarkedDead(session.deadCpUnits?.[side], source))
    const delta = sumCp(living)
    if (!delta || !paidSides(battle).includes(side) || bonusUsed(paid, side, round)) return paid
    const reason = living.map(({ unit }) => unit).join(', ')
    return pushCp(paid, { side, delta, reason, kind: 'ability', round })
  }

  let next = ledger
  for (const side of pointSides) {
    next = pushCp(next, { side, delta: 1, reason: 'Command phase', kind: 'turn', round })
    if (side === activeTurn) next = payBonus(next, side)
  }
  next = payBonus(next, activeTurn)
  if (activeTurn !== session.firstTurn) return next
  const other = flip(activeTurn)
  return payBonus(
    next,
    other,
    sources[other].filter(({ timing }) => timing === 'round-start'),
  )
}
