import { createStore } from 'zustand/vanilla'

/** Who keeps a kind of item once the player is signed in: the account, or this device alone. */
export type DataKeeper = 'account' | 'device'

/** For each kind of the player's own data, by name: who keeps what this device holds, or null if it holds nothing. */
export const held = createStore<Readonly<Record<string, DataKeeper | null>>>(() => ({}))

export function noteDataOnDevice(name: string, keeper: DataKeeper | null): void {
  if ((held.getState()[name] ?? null) !== keeper) held.setState({ [name]: keeper })
}
