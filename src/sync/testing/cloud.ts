import type { ItemCloud } from '../syncedStore'

/** What a device gets that reaches nobody. */
export const offline: ItemCloud<unknown> = {
  pull: async () => null,
  version: async () => null,
  push: async () => ({ landed: [], settled: false }),
  softDelete: async () => false,
  keepRefused() {},
}
