import { createStore } from 'zustand/vanilla'

/** Who keeps a kind of item once the player is signed in: the account, or this device alone. */
export type Keeper = 'account' | 'device'

/**
 * Which kinds of the player's own data this device holds, by name, and who keeps them; null if there is nothing of a
 * kind.
 */
export const held = createStore<Readonly<Record<string, Keeper | null>>>(() => ({}))

export function noteDataOnDevice(name: string, keeper: Keeper | null): void {
  if ((held.getState()[name] ?? null) !== keeper) held.setState({ [name]: keeper })
}
