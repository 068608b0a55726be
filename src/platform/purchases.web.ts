import type { PurchaseStore } from './purchases'

/** Always null: tips go through a phone's app store. */
export const purchaseStore = (): PurchaseStore | null => null
