import type { Side } from '@/battle/sides'
import type { BattleEngine } from '@/w40k/battle/engine/engine'
import type { BattleSession, ScoringTickCounts } from '@/w40k/battle/records'
import {
  cardTurnKey,
  scoringTicksOfCard,
  scoringTicksOutsideTurn,
} from '@/w40k/battle/rules/cards/scoringWindows'
import { secondaryModeFor } from '@/w40k/battle/rules/cards/secondaryDeck'
import { maxPointsForCard, roundSecondaries } from '@/w40k/battle/rules/cards/secondaryRounds'
import { pointsOfForm, type ScoringForm, secondaryForm } from '../../scoring/scoringForm'
import type { TrackerSheetOf } from '../flow/sheets'

// What the score sheet of a secondary card asks, and how the answer is stored.

type Card = Pick<TrackerSheetOf<'card'>, 'side' | 'round' | 'name'>

export interface CardForm extends ScoringForm {
  /** Points from the round's other turn, since a Fixed mission scores in both. */
  base: number
  /** What was ticked at the end of this turn, if it has already been scored. */
  ticked: ScoringTickCounts
}

const scoredRow = (battle: BattleSession, { side, round, name }: Card) =>
  roundSecondaries(battle, round, side).find((row) => row.name === name && row.scored !== undefined)

export const pointsOfCard = (battle: BattleSession, card: Card): number | undefined =>
  scoredRow(battle, card)?.scored

/** The card's points in the round that don't come from the turn that has just ended. */
function baseOf(
  battle: BattleSession,
  card: Card,
  form: ScoringForm,
  ticked: ScoringTickCounts,
  ended: Side,
): number {
  const row = scoredRow(battle, card)
  if (!row?.scored) return 0
  const scored = { ...row, ...card }
  // Prefer the ticks of the other turn. Subtracting this turn's points gives too little if the score was cut to the
  // card's maximum.
  return !form.blocks[0]?.alt && pointsOfForm(form, scoringTicksOfCard(battle, scored)) === row.scored
    ? pointsOfForm(form, scoringTicksOutsideTurn(battle, scored, ended))
    : Math.max(0, row.scored - pointsOfForm(form, ticked))
}

/**
 * What the card's score sheet asks. `ended` is the side whose turn has just ended, if the card is due because of that.
 */
export function cardScoringForm(battle: BattleSession, card: Card, ended?: Side): CardForm | undefined {
  const { side, round, name } = card
  const printed = secondaryForm(
    name,
    secondaryModeFor(battle, side),
    ended && (ended === side ? 'own' : 'opponent'),
  )
  if (!printed) return undefined
  const most = maxPointsForCard(battle, side, round, name)
  const ticked = (ended && battle.ticks?.[cardTurnKey(card, ended)]) || {}
  const base = ended ? baseOf(battle, card, printed, ticked, ended) : 0
  return { ...printed, cap: Math.max(0, most - base), countCap: printed.cap, base, ticked }
}

interface Answer {
  base: number
  points: number
  /** Absent if the points are entered as a number; the earlier ticks are then kept. */
  ticks?: ScoringTickCounts
  ended?: Side
}

export function storeCardScore(
  engine: Pick<BattleEngine, 'scoreSecondary' | 'unscoreSecondary'>,
  card: Card,
  { base, points, ticks, ended }: Answer,
): void {
  const { side, round, name } = card
  if (base + points) engine.scoreSecondary(name, base + points, round, side, { ticks, ended })
  else engine.unscoreSecondary(name, round, side, ended)
}
