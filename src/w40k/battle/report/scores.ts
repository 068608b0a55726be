/*
 * Works out each side's points round by round from the primary scores and secondary cards, then
 * compares their sums with the final score. What the rounds don't explain becomes the bonus, so
 * the totals depend on the rounds being built first. The second half doesn't use those sums: it
 * describes single cards and the bonus in words. Rounds are numbered from 1, while the stored
 * primary scores start at index 0.
 */
import { memoize } from '@/basics/memoize'
import { finiteNumber } from '@/basics/readers'
import type { BySide, Side } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { BATTLE_READY_VP } from '@/w40k/data/missions'
import type { BattleRecord, SecondaryEvent } from '../records'
import { editionOfRecord, missionLimits } from '../rules/formats/gameTypes'
import { MAX_LOGGED_ROUNDS, textOrEmpty } from './moves'

export interface SideRoundScore {
  primary: number
  secondaries: { name: string; points: number }[]
  /**
   * Primary and secondary points of this round, before the battle's limit on secondary points is
   * applied.
   */
  total: number
}

export interface SideTotals {
  primary: number
  secondary: number
  /** Points in the final score beyond primary and secondary ones. */
  bonus: number
  /**
   * Judged by the amount alone: an extra that happens to equal BATTLE_READY_VP is labelled the
   * same way.
   */
  bonusIsBattleReady: boolean
  score: number
}

export interface ScoreBreakdown {
  rounds: ({ round: number } & BySide<SideRoundScore>)[]
  totals: BySide<SideTotals>
}

const sum = (numbers: readonly number[]): number => numbers.reduce((total, n) => total + n, 0)

/**
 * Round 0 counts as known; only undefined and null don't. A plain truth test would treat 0 as
 * missing.
 */
const isKnown = (round: unknown): boolean => round !== undefined && round !== null

export const scoresByRound = memoize((battle: BattleRecord): ScoreBreakdown => {
  const primary = (side: Side) => (battle.primaryByRound?.[side] ?? []).slice(0, MAX_LOGGED_ROUNDS)
  // Discarded cards are left out even if they have a scored round. Rounds are made whole numbers,
  // because they are matched with === below.
  const scored = (battle.secondaryEvents ?? []).flatMap(({ side, name, points, roundScored, discarded }) =>
    isKnown(roundScored) && !discarded
      ? [
          {
            side,
            name: textOrEmpty(name),
            points: finiteNumber(points),
            round: Math.round(finiteNumber(roundScored)),
          },
        ]
      : [],
  )
  // The longest of all sources decides, so a card scored in round 3 adds a third row even when the
  // primary scores stop at round 2.
  const last = Math.max(
    finiteNumber(battle.roundsPlayed),
    primary('me').length,
    primary('opponent').length,
    ...scored.map(({ round }) => round),
  )

  const sideInRound = (side: Side, round: number): SideRoundScore => {
    const points = finiteNumber(primary(side)[round - 1])
    const secondaries = scored.filter((event) => event.side === side && event.round === round)
    return {
      primary: points,
      secondaries: secondaries.map(({ name, points }) => ({ name, points })),
      total: points + sum(secondaries.map((event) => event.points)),
    }
  }
  const rounds = Array.from({ length: Math.min(MAX_LOGGED_ROUNDS, last) }, (_, at) => ({
    round: at + 1,
    me: sideInRound('me', at + 1),
    opponent: sideInRound('opponent', at + 1),
  }))

  const limits = missionLimits({ edition: editionOfRecord(battle) })
  const totals = (side: Side, score: number): SideTotals => {
    const points = sum(rounds.map((round) => round[side].primary))
    // The round totals less their primary part leave the card points. The limit applies to their
    // sum over the battle, so with a limit of 45, cards worth 50 give 45 here while the rows still
    // show all 50.
    const cards = sum(rounds.map((round) => round[side].total)) - points
    const secondary = Math.min(limits.secondary, cards)
    // Uses the limited secondary points. A final score below the sum gives 0, never a negative
    // bonus.
    const bonus = Math.max(0, score - points - secondary)
    return {
      primary: points,
      secondary,
      bonus,
      bonusIsBattleReady: bonus === BATTLE_READY_VP,
      score,
    }
  }
  return {
    rounds,
    totals: { me: totals('me', battle.myScore), opponent: totals('opponent', battle.opponentScore) },
  }
})

// ---- Cards ----

export type SecondaryStatus = 'scored' | 'discarded' | 'unscored' | 'held'

/** The side's cards, in the order in which they were recorded. */
export const secondariesOf = (battle: BattleRecord, side: Side): SecondaryEvent[] =>
  (battle.secondaryEvents ?? [])
    .filter((event) => event.side === side)
    .map((event, at) => ({
      ...event,
      id: String(at),
      name: textOrEmpty(event.name),
      points: finiteNumber(event.points),
    }))

/**
 * The order of the checks decides: a scored round outweighs the discarded mark, and a drawn round
 * matters only if the card was neither scored nor discarded.
 */
export function secStatus({ roundScored, discarded, roundDrawn }: SecondaryEvent): SecondaryStatus {
  if (isKnown(roundScored)) return 'scored'
  if (discarded) return 'discarded'
  return isKnown(roundDrawn) ? 'held' : 'unscored'
}

/** What became of a card, in one line. */
export function secDetail(event: SecondaryEvent): string {
  const { roundScored, roundDiscarded, roundDrawn } = event
  const values = { roundDrawn, roundScored, roundDiscarded }
  // True for any drawn round above 0 that differs from the given one. Without a drawn round the
  // comparison is false, so the shorter text is used.
  const drawnBefore = (round: unknown) => roundDrawn > 0 && roundDrawn !== round
  switch (secStatus(event)) {
    case 'scored':
      return drawnBefore(roundScored)
        ? tr('Drawn Round {roundDrawn} · Scored Round {roundScored}', values)
        : tr('Scored · Round {roundScored}', values)
    case 'held':
      return roundDrawn > 0 ? tr('Held · drawn Round {roundDrawn}', values) : tr('Held · unscored')
    case 'discarded':
      // Without the round of discarding, the drawn round isn't mentioned either.
      if (!isKnown(roundDiscarded)) return tr('Discarded')
      return drawnBefore(roundDiscarded)
        ? tr('Drawn Round {roundDrawn} · Discarded Round {roundDiscarded}', values)
        : tr('Discarded · Round {roundDiscarded}', values)
    default:
      return tr('Unscored')
  }
}

/** "Battle Ready" or "Adjusted"; undefined if the rounds add up to the score. */
export function bonusLabel({ bonus, bonusIsBattleReady }: SideTotals): string | undefined {
  if (bonus <= 0) return undefined
  return bonusIsBattleReady ? tr('Battle Ready') : tr('Adjusted')
}
