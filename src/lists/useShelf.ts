import { useStoreWhileVisible } from '@/ui/useStoreWhileVisible'
import type { ShelfBattle, ShelfItem, ShelfState, SystemShelf } from './systemShelf'

/**
 * Re-renders the caller when what it selects changes. On a covered page, that waits until the page is visible again.
 */
export const useShelf = <T extends ShelfItem, B extends ShelfBattle, S>(
  shelf: SystemShelf<T, B>,
  select: (state: ShelfState<T, B>) => S,
): S => useStoreWhileVisible(shelf.data, (data) => select(shelf.viewOf(data)))
