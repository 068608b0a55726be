import type { SyncedItem } from './records'

/** The storage keys of one user's items on the device. */
export interface UserItemStorageKeys<Extra extends string> {
  items: string
  extras: Record<Extra, string>
  /** Key of the deletions that haven't reached the account's cloud yet. */
  deleted?: string
  /** Storage key for the versions that were last seen in the account's cloud. */
  seen?: string
  /** Storage key for the ids of items made while signed out that the player didn't want to add to this account. */
  declined?: string
}

/**
 * Makes the storage keys for one kind of item. Keep their form: when an account is deleted, its data is found by these
 * keys.
 */
export const userItemStorageKeys =
  <Extra extends string = never>(name: string, ...extras: Extra[]) =>
  (identity: string): Required<UserItemStorageKeys<Extra>> => {
    const key = (part = '') => `${name}${part}.v1:${identity}`
    return {
      items: key(),
      extras: Object.fromEntries(extras.map((extra) => [extra, key(`.${extra}`)])) as Record<Extra, string>,
      deleted: key('.deleted'),
      seen: key('.seen'),
      declined: key('.declined'),
    }
  }

/**
 * Everything that a store needs to know about a kind of item. `Extra` names the short texts stored beside the items.
 */
export interface ItemKind<T extends SyncedItem, Extra extends string> {
  /** Prefix of the keys that the store generates; also distinguishes its messages from those of other stores. */
  name: string
  /** Reads a stored or received record and updates it to the current format; undefined if it isn't an item. */
  read(value: unknown): T | undefined
  keys(identity: string): UserItemStorageKeys<Extra>
  /** Where the items were stored before each user had keys of their own; the first user takes them over. */
  oldKeys?: { items: string; extras: Partial<Record<Extra, string>> }
  /**
   * Merges the signed-out user's short texts, such as the id of the active item, into the account's. By default, the
   * account's texts win.
   */
  joinExtras?(
    own: Record<Extra, string | null>,
    signedOut: Record<Extra, string | null>,
  ): Record<Extra, string | null>
  /** Gives an item a new time without changing its content; by default only `updatedAt` changes. */
  stampAside?(item: T, time: string): T
  /** Whether the item survives its deletion on another device; `version` is the time of the version deleted there. */
  outlives?(item: T, version: string | undefined): boolean
  /**
   * Copies the version that lost a conflict between two devices, with a new name, so that both are kept. If undefined,
   * only the winner is kept.
   */
  setApart?(item: T, id: string): T
  /**
   * Whether the item must stay as it is, such as a submitted list. A version from a device that didn't know this
   * doesn't replace it.
   */
  isHeld?(item: T): boolean
  /**
   * Adds what only the losing version (`gone`) has, such as a battle's notes. Returns `item` itself if there is nothing
   * to add.
   */
  withRest?(item: T, gone: T): T
}

export const extraTextNames = <Extra extends string>({ extras }: UserItemStorageKeys<Extra>): Extra[] =>
  Object.keys(extras) as Extra[]
