import { createStore } from 'zustand/vanilla'

/** Where a kind of item is kept once the player is signed in: in the account, or only on this device. */
export type DataLocation = 'account' | 'device'

/** Where each kind of the player's own data is kept, by the kind's name; null if this device has none. */
export const held = createStore<Readonly<Record<string, DataLocation | null>>>(() => ({}))

export function recordDataLocation(name: string, keeper: DataLocation | null): void {
  if ((held.getState()[name] ?? null) !== keeper) held.setState({ [name]: keeper })
}
