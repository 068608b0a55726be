import { useStoreWhileVisible } from '@/ui/useStoreWhileVisible'
import type { ShelfItem, SkirmishGameBattle, SkirmishGameState, SkirmishGameStore } from './skirmishGameStore'

/**
 * Re-renders the caller when what it selects changes. On a covered page, that waits until the page is visible again.
 */
export const useSkirmishGameStore = <T extends ShelfItem, B extends SkirmishGameBattle, S>(
  shelf: SkirmishGameStore<T, B>,
  select: (state: SkirmishGameState<T, B>) => S,
): S => useStoreWhileVisible(shelf.data, (data) => select(shelf.viewOf(data)))
