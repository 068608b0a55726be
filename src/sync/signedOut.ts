import type { SyncedItem } from './records'
import { readArray } from './savedItems'

/** The identity that owns the items made while signed out. */
export const ANON = 'anon'

const LATE_MS = 2000

/**
 * Whether another window's message about signed-out items is so old that an account may own these items by now. Don't
 * store them again then.
 */
export const accountMayHaveAdoptedItems = (identity: string | null, toldAt = Date.now()): boolean =>
  identity === ANON && Math.abs(Date.now() - toldAt) > LATE_MS

/** Ids of accounts that were no longer new when the player signed in to them on this device. */
const inUse = new Set<string>()
export const noteAccountInUse = (identity: string): void => void inUse.add(identity)
export const isAccountInUse = (identity: string): boolean => inUse.has(identity)

/**
 * Only a new, empty account takes over signed-out items without asking: a friend who signs in for a moment mustn't get
 * them.
 */
export const autoAdoptsSignedOutData = (identity: string, accountItems: number): boolean =>
  accountItems <= 0 && !inUse.has(identity)

const OFFER_NAMES = 4

/** Items made while signed out, which an account may take in. */
export interface SignedOutItemsOffer {
  count: number
  names: string[]
  /** True if the account had no items on this device when the player was asked whether to add the signed-out ones. */
  isFirst?: boolean
  /**
   * Texts stored beside the items, such as the running battle. Absent if the offer doesn't include all signed-out
   * items.
   */
  extras?: Readonly<Record<string, string | null>>
}

type AnonDecision<T> =
  { kind: 'none' } | { kind: 'adopt'; take: T[]; stay: T[] } | { kind: 'offer'; offer: SignedOutItemsOffer }

export const declinedIds = (text: string | null | undefined): Set<string> =>
  new Set(readArray(text).filter((id): id is string => typeof id === 'string' && id !== ''))

export const storeDeclined = (ids: Iterable<string>): string => JSON.stringify([...new Set(ids)])

const undeclined = <T extends SyncedItem>(items: readonly T[], declined: ReadonlySet<string>): T[] =>
  items.filter(({ id }) => !declined.has(id))

/** Decides what to do with the items made while signed out, once an account's items have been loaded. */
export function anonDecision<T extends SyncedItem>(
  isUnasked: boolean,
  anonItems: readonly T[],
  declined: ReadonlySet<string>,
): AnonDecision<T> {
  const open = undeclined(anonItems, declined)
  if (open.length === 0) return { kind: 'none' }
  if (isUnasked) return { kind: 'adopt', take: open, stay: anonItems.filter(({ id }) => declined.has(id)) }
  const names = open.slice(0, OFFER_NAMES).map(({ name }) => String(name ?? 'Untitled'))
  return { kind: 'offer', offer: { count: open.length, names } }
}

/**
 * Splits the items made while signed out: the account takes over `take`, but not `stay`. `yes` is the player's answer.
 */
export function answerAnon<T extends SyncedItem>(
  yes: boolean,
  anonItems: readonly T[],
  declined: ReadonlySet<string>,
): { take: T[]; stay: T[]; declined: Set<string> } {
  const open = undeclined(anonItems, declined)
  if (!yes)
    return { take: [], stay: [...anonItems], declined: new Set([...declined, ...open.map(({ id }) => id)]) }
  return { take: open, stay: anonItems.filter(({ id }) => declined.has(id)), declined: new Set(declined) }
}
