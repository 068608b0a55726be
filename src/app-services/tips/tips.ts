import type { SupabaseClient } from '@supabase/supabase-js'
import { useEffect, useState } from 'react'
import { useAuth } from '@/account/AuthProvider'
import { backend } from '@/backend/client'
import { dataOrThrow } from '@/backend/rows'
import { asRecord, asText } from '@/basics/readers'
import { tr } from '@/i18n/tr'
import { purchaseStore } from '@/platform/purchases'
import type { TipProduct } from './supportMode'

/** Whether a player has given a tip. Nothing in the app depends on it but a word of thanks. */
export interface SupportStatus {
  active: boolean
  until: string | null
  kind: 'tip' | 'monthly' | null
}

export interface TipPrice {
  id: string
  price: string
}

/** "unconfirmed": the player may have paid, but only the store knows. */
export type TipPurchaseResult = 'done' | 'cancelled' | 'failed' | 'unavailable' | 'unconfirmed'

export const supportLead = (): string =>
  tr(
    'Quorvel is free and stays free. It is made by one person. If you would like to support them, it helps with server costs and future projects.',
  )

export async function fetchMySupport(client: SupabaseClient): Promise<SupportStatus | null> {
  try {
    const { data } = await client.auth.getSession()
    if (!data.session?.user) return null
    const { active, until, kind } = asRecord(await dataOrThrow(client.rpc('my_support'))) ?? {}
    if (typeof active !== 'boolean') return null
    return { active, until: asText(until) ?? null, kind: kind === 'tip' || kind === 'monthly' ? kind : null }
  } catch {
    return null
  }
}

/** Whether the signed-in player has tipped the developer; null if signed out or not known. */
export function useMySupport(): SupportStatus | null {
  const userId = useAuth().user?.id ?? null
  const [found, setFound] = useState<{ userId: string; status: SupportStatus | null }>()
  useEffect(() => {
    void syncTipsIdentity(userId)
    if (!userId) return
    let wanted = true
    void fetchMySupport(backend).then((status) => wanted && setFound({ userId, status }))
    return () => {
      wanted = false
    }
  }, [userId])
  return found && found.userId === userId ? found.status : null
}

export const tipsAvailable = (): boolean => purchaseStore() !== null

/** The store's prices of the products that it knows. */
export async function loadTipPrices(products: readonly TipProduct[]): Promise<TipPrice[]> {
  const store = purchaseStore()
  if (!store) return []
  const ask = async (monthly: boolean) => {
    const ids = products.filter(({ kind }) => (kind === 'monthly') === monthly).map(({ id }) => id)
    return ids.length ? store.products(ids, monthly) : []
  }
  try {
    const found = await Promise.all([ask(false), ask(true)])
    return found.flat().map(({ id, price }) => ({ id, price }))
  } catch {
    return []
  }
}

/**
 * How long to wait for the app store before a purchase counts as unconfirmed. Players may have to look for their bank
 * card.
 */
const SILENT_MS = 10 * 60_000

export async function buyTip({ id, kind }: TipProduct): Promise<TipPurchaseResult> {
  const store = purchaseStore()
  if (!store) return 'unavailable'
  let timer: ReturnType<typeof setTimeout> | undefined
  const silence = new Promise<TipPurchaseResult>((resolve) => {
    timer = setTimeout(() => resolve('unconfirmed'), SILENT_MS)
  })
  const purchase = async (): Promise<TipPurchaseResult> => {
    const [product] = await store.products([id], kind === 'monthly')
    if (!product) return 'failed'
    await product.buy()
    return 'done'
  }
  try {
    return await Promise.race([purchase(), silence])
  } catch (error) {
    const outcome = store.outcomeOf(error)
    return outcome === 'refused' ? 'failed' : outcome === 'cancelled' ? 'cancelled' : 'unconfirmed'
  } finally {
    clearTimeout(timer)
  }
}

/** Assigns the player's purchases of tips for the developer to the signed-in account, or to nobody when signed out. */
export async function syncTipsIdentity(userId: string | null): Promise<void> {
  try {
    await purchaseStore()?.follow(userId)
  } catch {}
}
