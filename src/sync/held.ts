import { createStore } from 'zustand/vanilla'

/** Where a kind of item is safe once the player is signed in: with the account, or still on this device alone. */
export type Keeper = 'account' | 'device'

/** What this device holds of the player's own, by the names of its kinds. */
export const held = createStore<Readonly<Record<string, Keeper | null>>>(() => ({}))

export function noteHeld(name: string, keeper: Keeper | null): void {
  if ((held.getState()[name] ?? null) !== keeper) held.setState({ [name]: keeper })
}
