import type { Side } from '@/battle/sides'
import type { QueueSpot } from '@/w40k/battle/rules/cards/scoringWindows'

/** A score that the tracker asks for. Its round and side are those of the moment in which it fell due. */
export interface DueScore {
  id: string
  round: number
  /** Position among the due scores of the same player. */
  spot: QueueSpot
  window: 'command' | 'turn'
  /** The side whose turn it was when the score fell due. */
  ended: Side
  /** Absent for the primary mission. */
  card?: string
}

/** State of the final score sheets, while the battle is being ended. */
export interface FinalScoresState {
  conceded?: Side
  /** Sides whose points for the end of the battle have been entered. */
  scored: readonly Side[]
  /** Whether no score is left to ask for, so that the battle can end. */
  isOver?: boolean
}

/** The tracker's state for scores and cards. */
export interface ScoresFlow {
  /** The scores still to be asked for, the next one first. */
  dueScores: readonly DueScore[]
  /** Due scores whose sheet was dismissed without an entry. */
  putAway: readonly DueScore[]
  /** Pending phase change. `asked`: it waits until all due scores are answered; `left`: it is under way. */
  leaving: 'asked' | 'left' | null
  endRun: FinalScoresState | null
  /** The turn in which a player has already been asked for the cards drawn at the table. */
  drawAsked: string | null
  /** The card drawn with New Orders, until the player has been shown it. */
  drawn: { name: string; side: Side } | null
  /** Cards whose swap has been offered. Offering it again after an undo would get in the way of undoing further. */
  askedSwaps: readonly string[]
  /** A card whose swap was declined. */
  declined: { name: string; side: Side } | null
}

export const INITIAL_SCORES_FLOW: ScoresFlow = {
  dueScores: [],
  putAway: [],
  leaving: null,
  endRun: null,
  drawAsked: null,
  drawn: null,
  askedSwaps: [],
  declined: null,
}
