import type { SyncedItem } from './records'

/** The storage keys of one user's items on the device. */
export interface UserItemStorageKeys<Extra extends string> {
  items: string
  extras: Record<Extra, string>
  /** Key of the deletions that haven't reached the account's cloud yet. */
  deleted?: string
  /** Key of the versions that were last seen in the account's cloud. */
  seen?: string
  /**
   * Storage key for the ids of items made while signed out that the player has declined to add to this account. Without
   * the key, the account never takes in signed-out items.
   */
  declined?: string
}

/**
 * Makes the storage keys for a new kind of item that syncs with the account. Don't change the form of the keys: when an
 * account is deleted, it tells the app which data to keep on the device.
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
   * When an account takes over all items made while signed out, merges the short texts stored beside both users' items,
   * such as the id of the active item. By default, a text that the account already has is kept.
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
   * Turns the version that lost a conflict between two devices into an item of its own, with this id and a name that
   * tells where it comes from. Without it, that version is dropped, except for what `withRest` takes from it.
   */
  setApart?(item: T, id: string): T
  /**
   * Whether the item must stay as it is, such as a submitted list. A version from a device that didn't know this
   * doesn't replace it.
   */
  isHeld?(item: T): boolean
  /**
   * The surviving version, with whatever only the dropped one has; returns `item` itself if there is nothing to add.
   */
  withRest?(item: T, gone: T): T
}

export const extraTextNames = <Extra extends string>({ extras }: UserItemStorageKeys<Extra>): Extra[] =>
  Object.keys(extras) as Extra[]
