import { createStore } from 'zustand/vanilla'

/** Where a kind of item is kept once the player is signed in: in the account, or only on this device. */
export type DataKeeper = 'account' | 'device'

/** Where each kind of the player's own data is kept, by the kind's name; null if this device has none. */
export const held = createStore<Readonly<Record<string, DataKeeper | null>>>(() => ({}))

export function noteDataOnDevice(name: string, keeper: DataKeeper | null): void {
  if ((held.getState()[name] ?? null) !== keeper) held.setState({ [name]: keeper })
}
