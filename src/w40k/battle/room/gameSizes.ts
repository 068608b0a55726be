import { tr } from '@/i18n/tr'
import { KOTC } from '@/w40k/lists/formats/kotc'
import { PATROL } from '@/w40k/lists/formats/patrolLists'
import type { GameType } from '../records'

/** The game size that is chosen on a phone. */
export interface GameSize {
  size: number
  gameType?: GameType
}

export const sameGameSize = (one: GameSize | undefined, other: GameSize | undefined): boolean =>
  one !== undefined && one.size === other?.size && one.gameType === other.gameType

/**
 * The other phones' game sizes that differ from `mine`, without duplicates. Sizes in points come first, then special
 * formats such as Combat Patrol; smaller ones before larger ones.
 */
export function otherGameSizes(announced: Iterable<GameSize>, mine: GameSize): GameSize[] {
  const others: GameSize[] = []
  for (const size of announced)
    if (![mine, ...others].some((known) => sameGameSize(known, size))) others.push(size)
  const rank = ({ gameType }: GameSize) => (gameType ? 1 : 0)
  return others.sort((one, other) => rank(one) - rank(other) || one.size - other.size)
}

export function gameSizeText({ size, gameType }: GameSize): string {
  if (gameType === 'kotc') return tr(KOTC.name)
  return gameType ? tr(PATROL.name) : tr('{num} pts', { num: size })
}
