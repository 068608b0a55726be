import type { FighterRole, FighterState } from './fighters'

// Costs and incomes of a campaign between battles, in credits unless noted.

export const DOC_FEE = 30
/** Price of each +1 on the doc's roll. */
export const DOC_BONUS_FEE = 50
/** Income from working one territory. */
export const WORK_INCOME = 15
/** Maximum income from territories in one cycle. */
export const WORK_INCOME_MAX = 75
/** Experience that a fighter gains by training. */
export const TRAIN_XP = 2

export const docCost = (bonus: number): number => DOC_FEE + DOC_BONUS_FEE * Math.max(0, bonus)

/** The result of the doc's D6 roll, with the bonus that the gang has paid for. */
export function docOutcome(roll: number, bonus: number): 'dies' | 'lasting' | 'recovers' {
  const total = roll + Math.max(0, bonus)
  return total <= 1 ? 'dies' : total <= 3 ? 'lasting' : 'recovers'
}

/** What happens to a captured fighter, by a D6 roll. */
export const captureFate = (roll: number): 'dies' | 'ransom' | 'escapes' =>
  roll <= 1 ? 'dies' : roll <= 4 ? 'ransom' : 'escapes'

const TRADING_POINTS_BY_ROLE: Partial<Record<FighterRole, number>> = { leader: 2, champion: 1 }

/** Points with which the gang buys rare gear. Each leader and champion that is ready adds some. */
export const tradingPoints = (fighters: readonly { role: FighterRole; state: FighterState }[]): number =>
  fighters.reduce(
    (sum, { role, state }) => sum + (state === 'ready' ? (TRADING_POINTS_BY_ROLE[role] ?? 0) : 0),
    0,
  )
