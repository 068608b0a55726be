import Constants from 'expo-constants'

export interface PurchaseProduct {
  id: string
  /** As the store writes it. */
  price: string
  /** Opens the store's own sheet; settles once the purchase is through or has failed. */
  buy(): Promise<void>
}

/** The phone's store, as far as tips go. */
export interface PurchaseStore {
  products(ids: readonly string[], monthly: boolean): Promise<PurchaseProduct[]>
  /** Ties purchases to an account; without one they are nobody's. */
  follow(userId: string | null): Promise<void>
  /** What a failed purchase came to. Only a refusal is sure to have cost nothing. */
  outcomeOf(error: unknown): 'cancelled' | 'refused' | 'unknown'
}

/** The key of the purchases service; the build's own setting. */
export function tipsApiKey(): string {
  const key: unknown = Constants.expoConfig?.extra?.purchasesKey
  return typeof key === 'string' ? key.trim() : ''
}

let store: PurchaseStore | null | undefined

/** None in a build without the purchases service or its key. */
export function purchaseStore(): PurchaseStore | null {
  if (store === undefined) {
    try {
      store = openStore(tipsApiKey())
    } catch {
      store = null
    }
  }
  return store
}

function openStore(apiKey: string): PurchaseStore | null {
  const { default: purchases, PURCHASES_ERROR_CODE: codes } =
    require('react-native-purchases') as typeof import('react-native-purchases')
  if (!apiKey || !purchases) return null
  purchases.configure({ apiKey })
  const refusals: unknown[] = [
    codes.PURCHASE_NOT_ALLOWED_ERROR,
    codes.PURCHASE_INVALID_ERROR,
    codes.PRODUCT_NOT_AVAILABLE_FOR_PURCHASE_ERROR,
    codes.PRODUCT_ALREADY_PURCHASED_ERROR,
  ]
  return {
    async products(ids, monthly) {
      const { SUBSCRIPTION, NON_SUBSCRIPTION } = purchases.PRODUCT_CATEGORY
      const found = await purchases.getProducts([...ids], monthly ? SUBSCRIPTION : NON_SUBSCRIPTION)
      return found.map((product) => ({
        id: product.identifier,
        price: product.priceString,
        buy: async () => void (await purchases.purchaseStoreProduct(product)),
      }))
    },
    async follow(userId) {
      if (userId) await purchases.logIn(userId)
      else if (!(await purchases.isAnonymous())) await purchases.logOut()
    },
    outcomeOf(error) {
      const { userCancelled, code } = (error ?? {}) as { userCancelled?: boolean | null; code?: unknown }
      if (userCancelled || code === codes.PURCHASE_CANCELLED_ERROR) return 'cancelled'
      return refusals.includes(code) ? 'refused' : 'unknown'
    },
  }
}
