import Constants from 'expo-constants'

export interface PurchaseProduct {
  id: string
  /** With its currency, as the store shows it. */
  price: string
  /** Opens the store's own purchase sheet; settles once the purchase has gone through or failed. */
  buy(): Promise<void>
}

/** The phone's app store, as far as tips need it. */
export interface PurchaseStore {
  products(ids: readonly string[], monthly: boolean): Promise<PurchaseProduct[]>
  /** Ties purchases to an account; with null, they belong to nobody. */
  follow(userId: string | null): Promise<void>
  /** How a failed purchase ended. Only a refusal guarantees that nothing was charged. */
  outcomeOf(error: unknown): 'cancelled' | 'refused' | 'unknown'
}

/** API key of the purchases service, set by the build. */
export function tipsApiKey(): string {
  const key: unknown = Constants.expoConfig?.extra?.purchasesKey
  return typeof key === 'string' ? key.trim() : ''
}

let store: PurchaseStore | null | undefined

/** Null in a build without the purchases service or its key. */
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
