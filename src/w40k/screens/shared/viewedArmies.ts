import type { SharedArmy } from '@/w40k/lists/armyRecord'

/**
 * Armies of other players whose datasheets are being looked at. They are too large for an address, so a page puts
 * the army here and hands on its key. Held for as long as the app runs.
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

/** A list that a friend shares. */
export const holdViewedArmy = (listId: string, army: SharedArmy): string => hold(`friend-${listId}`, army)

/** The army of a player whose battle is being watched. */
export const holdWatchedArmy = (army: SharedArmy): string =>
  hold(`watch-${army.listId ?? ''}-${army.faction}-${army.name}`, army)

export const viewedArmy = (key: string | undefined): SharedArmy | undefined =>
  key ? held.get(key) : undefined
