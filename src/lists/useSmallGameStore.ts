import { useStoreWhileVisible } from '@/ui/useStoreWhileVisible'
import type { SmallGameBattle, SmallGameItem, SmallGameState, SmallGameStore } from './smallGameStore'

/**
 * Re-renders the caller when what it selects changes. On a covered page, that waits until the page is visible again.
 */
export const useSmallGameStore = <T extends SmallGameItem, B extends SmallGameBattle, S>(
  shelf: SmallGameStore<T, B>,
  select: (state: SmallGameState<T, B>) => S,
): S => useStoreWhileVisible(shelf.data, (data) => select(shelf.viewOf(data)))
