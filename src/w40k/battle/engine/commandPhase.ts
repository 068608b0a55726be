import { isManualTracking } from '@/prefs/trackingMode'
import { isMarkedDead } from '@/w40k/lists/unitMarks'
import type { BattlePosition, BattleSession, BySide, CpLogEntry, SessionPatch, Side } from '../records'
import { battleCommandPhaseSources, type CpSource, sumCp } from '../rules/cpSources'
import { bonusUsed, cpTotal, type Ledger, pushCp } from '../rules/ledger'
import { flip } from '../rules/positions'
import { type Battle, isLinked } from './battle'

export interface CpBonus {
  live: CpSource[]
  amount: number
  label: string
}

type Bonuses = Partial<BySide<CpBonus>>

/** What the living units of each side give, of both timings or of one. */
export function commandPhaseBonus(
  sources: BySide<CpSource[]>,
  marks: BattleSession['deadCpUnits'],
  timing?: CpSource['timing'],
): BySide<CpBonus> {
  const of = (side: Side): CpBonus => {
    const live = sources[side].filter(
      (source) => (!timing || source.timing === timing) && !isMarkedDead(marks?.[side], source),
    )
    return { live, amount: sumCp(live), label: live.map(({ unit }) => unit).join(', ') }
  }
  return { me: of('me'), opponent: of('opponent') }
}

function payBonus(ledger: Ledger, round: number, side: Side, bonus: CpBonus | undefined): Ledger {
  if (!bonus?.amount || bonusUsed(ledger, side, round)) return ledger
  return pushCp(ledger, { side, delta: bonus.amount, reason: bonus.label, kind: 'ability', round })
}

/**
 * Gives the points of a Command phase: one to each of `pointSides`, the bonus of the side whose turn it is, and at the
 * start of a round (`otherBonus`) that of the other side.
 */
export function openCommandPhase(
  ledger: Ledger,
  round: number,
  activeSide: Side,
  pointSides: readonly Side[],
  activeBonus: Bonuses,
  otherBonus: Bonuses = {},
): Ledger {
  let next = ledger
  for (const side of pointSides) {
    next = pushCp(next, { side, delta: 1, reason: 'Command phase', kind: 'turn', round })
    if (side === activeSide) next = payBonus(next, round, side, activeBonus[side])
  }
  if (!pointSides.includes(activeSide)) next = payBonus(next, round, activeSide, activeBonus[activeSide])
  const other = flip(activeSide)
  return payBonus(next, round, other, otherBonus[other])
}

/** The ledger once the Command phase of a turn has opened. Each phone of a linked battle pays its own side. */
export function ledgerAtTurn(
  battle: Battle,
  { round, activeTurn }: Pick<BattlePosition, 'round' | 'activeTurn'>,
  pointSides: readonly Side[],
  ledger: Ledger = battle.session.cpLog,
): CpLogEntry[] {
  const { session, roster } = battle
  if (isManualTracking(session)) return [...ledger]
  const sources = battleCommandPhaseSources(session, roster)
  const bonuses = (timing?: CpSource['timing']): Bonuses => {
    const { me, opponent } = commandPhaseBonus(sources, session.deadCpUnits, timing)
    return isLinked(session) ? { me } : { me, opponent }
  }
  const startsRound = activeTurn === session.firstTurn
  const atStart = startsRound ? bonuses('round-start') : undefined
  return [...openCommandPhase(ledger, round, activeTurn, pointSides, bonuses(), atStart)]
}

/** The ledger with the totals that follow from it. */
export const withTotals = ({ session }: Battle, cpLog: CpLogEntry[]): SessionPatch => ({
  cpLog,
  me: { ...session.me, cp: cpTotal(cpLog, 'me') },
  // The other phone counts its own side.
  ...(!isLinked(session) && { opponent: { ...session.opponent, cp: cpTotal(cpLog, 'opponent') } }),
})
