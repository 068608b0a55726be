import { DEFAULT_SECONDARY_PER_TURN } from '@/w40k/data/missions'
import {
  type CardSwap,
  SECONDARY_INFO,
  type SecondaryCard,
  type SecondaryVariant,
} from '@/w40k/data/secondaryCards'
import type { SecondaryMode } from '../../records'

const cards = new Map<string, SecondaryCard>(Object.entries(SECONDARY_INFO))

export const secondaryInfo = (name: string): SecondaryCard | undefined => cards.get(name)

export const activeVariant = (
  card: SecondaryCard | undefined,
  mode: SecondaryMode,
): SecondaryVariant | undefined =>
  mode === 'fixed' ? (card?.fixed ?? card?.tactical) : (card?.tactical ?? card?.fixed)

/** The card's text on when it scores, which can differ between fixed and tactical missions. */
export const cardWhenText = (name: string, mode: SecondaryMode): string =>
  activeVariant(secondaryInfo(name), mode)?.when ?? ''

/** The most points that the card can score in one turn. */
export function secondaryPerTurnCap(name: string, mode: SecondaryMode): number {
  const { max, additive, scoring = [] } = activeVariant(secondaryInfo(name), mode) ?? {}
  if (max !== undefined) return max
  if (!scoring.length) return DEFAULT_SECONDARY_PER_TURN
  if (additive) return scoring.reduce((sum, { vp }) => sum + vp, 0)
  return scoring.some(({ per }) => per)
    ? DEFAULT_SECONDARY_PER_TURN
    : Math.max(...scoring.map(({ vp }) => vp))
}

/** Whether the card must go back into the deck when it is drawn in the first battle round. */
export function isFirstRoundRedraw(name: string): boolean {
  const text = secondaryInfo(name)?.whenDrawn?.toLowerCase() ?? ''
  const redraws = text.includes('shuffle this card') && text.includes('first battle round')
  return redraws && !text.includes('you may')
}

/** Whether the swap printed on the card discards it instead of returning it to the deck. */
export const isDiscardedWhenSwapped = (name: string): boolean => secondaryInfo(name)?.swap?.discards === true

/** The swap that the card offers when it is drawn in that round with the `held` cards in hand. */
export function drawSwapOffer(name: string, held: readonly string[], round: number): CardSwap | undefined {
  const swap = secondaryInfo(name)?.swap
  if (!swap || (swap.firstRoundOnly && round !== 1)) return undefined
  const { ifCardActive } = swap
  return !ifCardActive || (ifCardActive !== name && held.includes(ifCardActive)) ? swap : undefined
}
