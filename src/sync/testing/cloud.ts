import type { ItemCloud } from '../syncedStore'

/** The cloud as seen by a device without a connection. */
export const offlineCloud: ItemCloud<unknown> = {
  pull: async () => null,
  version: async () => null,
  push: async () => ({ landed: [], settled: false }),
  softDelete: async () => false,
  keepRefused() {},
}
