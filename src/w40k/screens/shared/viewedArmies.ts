import type { SharedArmy } from '@/w40k/lists/armyRecord'

/**
 * Armies of other players whose datasheets are being looked at. They are too large for a URL, so a page stores the army
 * here and passes on its key. Only the latest few are kept, until the app closes.
 */
const held = new Map<string, SharedArmy>()
const MOST_HELD = 6

function hold(key: string, army: SharedArmy): string {
  held.delete(key)
  held.set(key, army)
  for (const oldest of held.keys()) {
    if (held.size <= MOST_HELD) break
    held.delete(oldest)
  }
  return key
}

/** Stores a list that a friend shares, and returns its key. */
export const holdViewedArmy = (listId: string, army: SharedArmy): string => hold(`friend-${listId}`, army)

/** Stores the army of a player whose battle is being watched, and returns its key. */
export const holdWatchedArmy = (army: SharedArmy): string =>
  hold(`watch-${army.listId ?? ''}-${army.faction}-${army.name}`, army)

export const viewedArmy = (key: string | undefined): SharedArmy | undefined =>
  key ? held.get(key) : undefined
