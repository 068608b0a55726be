import { useSyncExternalStore } from 'react'
import { asRecord } from '@/basics/readers'
import { createSignal } from '@/platform/signal'
import { isWebApp } from '@/platform/webApp'
import { webService } from '@/platform/webService'
import { onForeground } from '@/sync/times'

/** A single or monthly tip that players can buy in the app store. */
export interface TipProduct {
  id: string
  kind: 'tip' | 'monthly'
  size: 'small' | 'medium' | 'large' | 'monthly'
}

/** Whether the app accepts tips, and which. */
export interface SupportMode {
  on: boolean
  phones: { on: boolean; products: readonly TipProduct[] }
  tipDays: number
}

export const SUPPORT_MODE_PATH = '/support-mode.json'
export const DEFAULT_TIP_DAYS = 90
const MOST_TIP_DAYS = 3650
export const SUPPORT_OFF: SupportMode = {
  on: false,
  phones: { on: false, products: [] },
  tipDays: DEFAULT_TIP_DAYS,
}

const PRODUCT_ID = /^[a-z][a-z0-9_.]{1,60}$/
const KINDS: readonly unknown[] = ['tip', 'monthly']
const SIZES: readonly unknown[] = ['small', 'medium', 'large', 'monthly']

const isProduct = (value: unknown): value is TipProduct => {
  const { id, kind, size } = asRecord(value) ?? {}
  return typeof id === 'string' && PRODUCT_ID.test(id) && KINDS.includes(kind) && SIZES.includes(size)
}

/**
 * Reads from the web service's file whether players can tip the developer, and with which products. Ignores invalid
 * entries; without a valid product, tips are off.
 */
export function readSupportMode(file: unknown): SupportMode {
  const fields = asRecord(file)
  if (!fields) return SUPPORT_OFF
  const phones = asRecord(fields.phones) ?? {}
  const byId = new Map<string, TipProduct>()
  for (const product of Array.isArray(phones.products) ? phones.products.filter(isProduct) : []) {
    const { id, kind, size } = product
    if (!byId.has(id)) byId.set(id, { id, kind, size })
  }
  const products = [...byId.values()]
  const on = fields.mode === 'on'
  const days = fields.tipDays as number
  return {
    on,
    phones: { on: on && phones.on === true && products.length > 0, products },
    tipDays: Number.isInteger(days) && days > 0 && days <= MOST_TIP_DAYS ? days : DEFAULT_TIP_DAYS,
  }
}

/** Whether tips can be given on this device. A browser has no app store that could take them. */
export const supportOfferOn = ({ phones }: SupportMode): boolean => phones.on && !isWebApp

let held = SUPPORT_OFF
let reading: Promise<void> | undefined
const changed = createSignal()

async function read(): Promise<void> {
  try {
    const answer = await fetch(webService + SUPPORT_MODE_PATH, { cache: 'no-cache' })
    if (!answer.ok) return
    const next = readSupportMode(await answer.json())
    if (JSON.stringify(next) === JSON.stringify(held)) return
    held = next
    changed.emit()
  } catch {
    // If the request fails, keep the last known settings for tipping the developer.
  } finally {
    reading = undefined
  }
}

/** Fetches whether players can tip the developer, or joins a request that is already running. */
export const refreshSupportMode = (): Promise<void> => {
  reading ??= read()
  return reading
}

let isFollowing = false

function follow(listener: () => void): () => void {
  if (!isFollowing && !isWebApp) {
    isFollowing = true
    void refreshSupportMode()
    onForeground(() => void refreshSupportMode())
  }
  return changed.on(listener)
}

const current = () => held
export const useSupportMode = (): SupportMode => useSyncExternalStore(follow, current, current)
