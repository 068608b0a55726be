import type { Datasheet, PricingTier } from '@/w40k/data/records'
import { pricingFor } from '@/w40k/data/registry'
import { raisedPrice } from '@/w40k/lists/loadout/points'
import type { ParsedUnit } from './parsedArmy'

/** How well the listed wargear fits a size of the unit, and what the wargear costs at that size. */
export type WargearFitAtSize = (tierIndex: number) => { distance: number; wargearPoints: number } | undefined

/** A unit of the list, with everything that hints at its size. */
export interface UnitWithSizeHints {
  /** Points without the unit's Enhancement. */
  points?: number
  parsed: Pick<ParsedUnit, 'models' | 'size' | 'copies' | 'weapons'>
  kitAt: WargearFitAtSize
}

interface Guess {
  tierIndex: number
  /** Difference between the listed price and the size's own price. */
  off: number
}

/** The candidates with the smallest difference. */
function nearest<T>(candidates: readonly T[], difference: (candidate: T) => number): T[] {
  const differences = candidates.map(difference)
  const least = Math.min(...differences)
  return candidates.filter((_, at) => differences[at] === least)
}

/** A larger number of units is a typing error. */
const MAX_COPIES = 12
/** Most units may be taken this many times, so "4x Boyz" is probably one unit, not four. */
const USUAL_COPIES = 3

/** The price of a size. With `raised`, the higher price of later copies, if there is one. */
const priceOf = (datasheet: Datasheet, allied: boolean, at: number, raised: boolean): number =>
  (raised ? raisedPrice(datasheet, at, allied, Number.POSITIVE_INFINITY) : undefined) ??
  pricingFor(datasheet, allied)[at]!.points

/** Whether a price leaves out the default wargear that costs points. */
export function priceExcludesWargear(
  datasheet: Datasheet,
  allied: boolean,
  at: number,
  { points, wargearPoints }: { points?: number; wargearPoints: number },
): boolean {
  const prices = [false, true].map((raised) => priceOf(datasheet, allied, at, raised))
  const isPrice = (price: number) => points !== undefined && prices.includes(price)
  return isPrice(points ?? 0) && !isPrice((points ?? 0) - wargearPoints)
}

/** Indexes of the sizes with `n` models. */
function tiersOf({ composition }: Datasheet, rows: readonly PricingTier[], n: number | undefined): number[] {
  const beyond = (composition?.models ?? []).reduce(
    (sum, { beyondSize, max = 0 }) => sum + (beyondSize ? max : 0),
    0,
  )
  return [...rows.keys()].filter((at) => {
    const { models = 0 } = rows[at]!
    return n !== undefined && models <= n && n <= models + beyond
  })
}

/**
 * How many units a line stands for, and the price of each. "2x Trukk (120 pts)" is two Trukks for 60 points each, but
 * "10x Boyz" is one unit of ten models.
 */
export function unitsInLine(
  datasheet: Datasheet,
  allied: boolean,
  { points, parsed }: UnitWithSizeHints,
): { n: number; points?: number; size?: number } {
  const { size = 1, copies } = parsed
  const n = copies ?? size
  const rows = pricingFor(datasheet, allied)
  if (!rows.length || n < 2 || n > MAX_COPIES) return { n: 1, points }
  const sized = tiersOf(datasheet, rows, size)
  const isAlone = rows.every(({ models }) => models === 1)
  // In "Runtherd (10)", the number is the price.
  const isPrice = rows.some((row) => row.points === n)
  const smallest = Math.min(...rows.map(({ models = 1 }) => models))
  const isTooFew = n < smallest && n <= USUAL_COPIES && n !== parsed.models
  const isUnits = !copies && !sized.length && !isPrice && (smallest === 1 || isTooFew)
  if (!points) return isUnits ? { n, points, size: smallest } : { n: copies ?? 1, points }
  const tiers = sized.length ? sized : [...rows.keys()]
  const prices = tiers.flatMap((at) => [false, true].map((raised) => priceOf(datasheet, allied, at, raised)))
  const offFor = (units: number) => Math.min(...prices.map((price) => Math.abs(units * price - points)))
  // If the unit can have `n` models, `n` probably counts models, unless the price of `n` units fits the points at least
  // twice as well.
  const weight = sized.length && !copies ? 2 : 1
  if (weight * offFor(n) <= offFor(1)) return { n, points: Math.round(points / n) }
  // The points are for one unit. "Boyz 85 x2" is two units, but "3x Stealth Battlesuits (60 pts)" is one, from when the
  // unit had three models.
  return { n: copies ?? (isAlone || (isTooFew && !offFor(1)) ? n : 1), points }
}

/** Guesses the size of a unit: by its number of models, or else its points, or else its wargear. */
function guessSize(
  datasheet: Datasheet,
  allied: boolean,
  { points, parsed, kitAt }: UnitWithSizeHints,
  raised: boolean,
): Guess {
  const rows = pricingFor(datasheet, allied)
  const all = rows.map((_, at) => at)
  const priceAt = (at: number) => priceOf(datasheet, allied, at, raised)
  const isPrice = (at: number) => priceAt(at) === points
  const bestArmed = (tiers: readonly number[]) =>
    tiers.length > 1 ? nearest(tiers, (at) => kitAt(at)?.distance ?? 0) : tiers

  const counted = tiersOf(datasheet, rows, parsed.models)
  const numbered = tiersOf(datasheet, rows, parsed.size)
  // Ignore "1x" if the price is that of a larger unit: some tools write "1x" before every unit.
  const isOneOfEach = parsed.size === 1 && !numbered.some(isPrice) && all.some(isPrice)
  const told = counted.length ? counted : isOneOfEach ? [] : numbered
  let tiers: readonly number[] = told.length ? bestArmed(told) : all
  const size = parsed.models ?? parsed.size
  if (!told.length && size && points === undefined) {
    tiers = nearest(tiers, (at) => Math.abs((rows[at]!.models ?? 0) - size))
  }
  const bare = !datasheet.wargear?.length || tiers.some(isPrice)
  const offAt = (at: number) =>
    points === undefined ? 0 : Math.abs(priceAt(at) + (bare ? 0 : (kitAt(at)?.wargearPoints ?? 0)) - points)
  // Whether to choose the size by the number of weapons. That is needed if no size costs the listed points, since
  // prices change from one update to the next.
  const isCounted = parsed.weapons?.some(({ count }) => count > 1) && !tiers.some((at) => !offAt(at))
  const fitting = isCounted ? tiers.filter((at) => kitAt(at)?.distance === 0) : []
  const [tierIndex = 0] = bestArmed(nearest(fitting.length ? fitting : tiers, offAt))
  return { tierIndex, off: offAt(tierIndex) }
}

/**
 * Guesses the sizes of all units with the same datasheet. After a certain number of copies, each further one costs
 * more, but the text may list them in any order.
 */
export function unitSizesOfCopies(
  datasheet: Datasheet,
  allied: boolean,
  copies: readonly UnitWithSizeHints[],
): number[] {
  if (!pricingFor(datasheet, allied)?.length) return copies.map(() => 0)
  const plain = copies.map((copy) => guessSize(datasheet, allied, copy, false))
  const { from = 1 } = datasheet.requisition ?? {}
  const raisedCopies = datasheet.requisition ? copies.length - from + 1 : 0
  if (raisedCopies <= 0) return plain.map(({ tierIndex }) => tierIndex)

  const raised = copies.map((copy) => guessSize(datasheet, allied, copy, true))
  /**
   * Which price fits each listed unit better: the higher one for later copies if negative, the usual one if positive.
   */
  const balances = copies.map(({ kitAt }, at) => {
    const [one, other] = [plain[at]!, raised[at]!]
    const distance = ({ tierIndex }: Guess) => kitAt(tierIndex)?.distance ?? 0
    return other.off - one.off || (one.tierIndex === other.tierIndex ? 0 : distance(other) - distance(one))
  })
  let open = raisedCopies - balances.filter((balance) => balance < 0).length
  const sizes: number[] = []
  for (let at = copies.length - 1; at >= 0; at--) {
    const isRaised = balances[at]! < 0 || (balances[at] === 0 && open-- > 0)
    sizes.unshift((isRaised ? raised : plain)[at]!.tierIndex)
  }
  return sizes
}
