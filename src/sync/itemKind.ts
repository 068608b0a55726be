import type { SyncedItem } from './records'

/** The keys under which the device keeps what belongs to one user. */
export interface ShelfKeys<Extra extends string> {
  items: string
  extras: Record<Extra, string>
  /** Of the deletions that an account's cloud has yet to hear of. */
  deleted?: string
  /** Of the versions that an account's cloud was last seen to hold. */
  seen?: string
  /** Of the ids that an account has left with the signed-out user; without it, no account takes any in. */
  declined?: string
}

/** All keys of a new kind that follows the account: by their form, the end of an account knows what to leave here. */
export const accountKeys =
  <Extra extends string = never>(name: string, ...extras: Extra[]) =>
  (identity: string): Required<ShelfKeys<Extra>> => {
    const key = (part = '') => `${name}${part}.v1:${identity}`
    return {
      items: key(),
      extras: Object.fromEntries(extras.map((extra) => [extra, key(`.${extra}`)])) as Record<Extra, string>,
      deleted: key('.deleted'),
      seen: key('.seen'),
      declined: key('.declined'),
    }
  }

/** All that a store has to be told of a kind of item. `Extra` names the short texts that it keeps beside them. */
export interface ItemKind<T extends SyncedItem, Extra extends string> {
  /** Begins the keys that the store makes up itself, and tells its messages from those of other stores. */
  name: string
  /** The item in a stored or received record, brought up to date; nothing for what is none. */
  read(value: unknown): T | undefined
  keys(identity: string): ShelfKeys<Extra>
  /** Where the items were before they were kept for each user; the first user takes them over. */
  oldKeys?: { items: string; extras: Partial<Record<Extra, string>> }
  /** The texts of an account that takes in all that was made signed out. Without it each of its own stays. */
  joinExtras?(
    own: Record<Extra, string | null>,
    signedOut: Record<Extra, string | null>,
  ): Record<Extra, string | null>
  /** Gives an item a new time without a change of its content; by itself only `updatedAt` changes. */
  stampAside?(item: T, time: string): T
  /** Whether the item stays where another device has deleted the version of this time. */
  outlives?(item: T, version: string | undefined): boolean
  /**
   * Makes the version that two devices' changes leave over an item of its own, under this id and a name that tells
   * where it comes from. Without it that version is dropped, but for what `withRest` takes from it.
   */
  setApart?(item: T, id: string): T
  /** Whether something holds the item as it is: then no version that knew nothing of that takes its place. */
  isHeld?(item: T): boolean
  /** The version that stays, with what only the one has that goes for it; the very same where there is nothing. */
  withRest?(item: T, gone: T): T
}

export const extraNames = <Extra extends string>({ extras }: ShelfKeys<Extra>): Extra[] =>
  Object.keys(extras) as Extra[]
