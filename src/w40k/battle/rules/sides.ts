import type { Side } from '@/battle/sides'
import { flip } from '@/battle/sides'

// Which side comes first on a screen, and whether two phones agree on who goes first.

/** The value if it names a side, otherwise undefined. */
export const statedSide = (value: unknown): Side | undefined =>
  value === 'me' || value === 'opponent' ? value : undefined

/** The side whose colour marks the turn. While an earlier round is shown, it is always the player's own side. */
export const turnColourSide = (turn: Side | undefined, earlierRound: boolean): Side =>
  turn === 'opponent' && !earlierRound ? 'opponent' : 'me'

export function trackerSideOrder(turn: Side | undefined, earlierRound: boolean): [Side, Side] {
  const first = turnColourSide(turn, earlierRound)
  return [first, flip(first)]
}

interface FirstTurnLines {
  theirPick?: 'they-first' | 'you-first'
  clash?: 'each-themselves' | 'each-the-other'
  /** Both phones say that the same player takes the first turn. */
  agree: boolean
}

/** Compares what two phones say about who goes first, each from its own point of view. */
export function firstTurnLines(mine: unknown, theirs: unknown): FirstTurnLines {
  const [own, other] = [statedSide(mine), statedSide(theirs)]
  return {
    ...(other && { theirPick: other === 'me' ? 'they-first' : 'you-first' }),
    ...(own && own === other && { clash: own === 'me' ? 'each-themselves' : 'each-the-other' }),
    agree: own !== undefined && other !== undefined && own !== other,
  }
}
