import type { PurchaseStore } from './purchases'

/** Tips go through a phone's store, and a browser has none. */
export const purchaseStore = (): PurchaseStore | null => null
