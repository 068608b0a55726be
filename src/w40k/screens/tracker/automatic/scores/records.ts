import type { Side } from '@/battle/sides'
import type { QueueSpot } from '@/w40k/battle/rules/cards/scoringWindows'

/** A score that the tracker asks for. Its round and side are those of the moment in which it fell due. */
export interface DueScore {
  id: string
  round: number
  /** Its place among those of its player. */
  spot: QueueSpot
  window: 'command' | 'turn'
  /** Whose turn it was. */
  ended: Side
  /** Absent for the primary mission. */
  card?: string
}

/** The last sheets of a battle that is to end. */
export interface EndRun {
  conceded?: Side
  /** Who has scored in this run. */
  scored: readonly Side[]
  /** Nobody is left to be asked. */
  isOver?: boolean
}

/** What the tracker keeps of scores and cards. */
export interface ScoresFlow {
  /** The next one first. */
  dueScores: readonly DueScore[]
  /** Those whose sheet went without an entry. */
  putAway: readonly DueScore[]
  /** The battle leaves its phase once nothing is due (`asked`); it is on its way (`left`). */
  leaving: 'asked' | 'left' | null
  endRun: EndRun | null
  /** The turn for which a player was asked for the cards drawn at the table. */
  drawAsked: string | null
  /** The card that New Orders brought, until the player is told. */
  drawn: { name: string; side: Side } | null
  /** The cards whose swap has been offered. Offered again after an undo, it would bar the way further back. */
  askedSwaps: readonly string[]
  /** A card whose swap was declined. */
  declined: { name: string; side: Side } | null
}

export const NO_SCORES: ScoresFlow = {
  dueScores: [],
  putAway: [],
  leaving: null,
  endRun: null,
  drawAsked: null,
  drawn: null,
  askedSwaps: [],
  declined: null,
}
