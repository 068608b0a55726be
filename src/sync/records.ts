/** The fields that a store needs in its items. */
export interface SyncedItem {
  id: string
  /** The time of this version; the newest one wins. */
  updatedAt?: string
  /** The time of the item's first version. */
  createdAt?: string
  name?: string
  locked?: boolean
}

/** A deletion that has not reached the cloud yet. */
export interface PendingDelete {
  id: string
  at: string
  /** The item's `updatedAt` when it was deleted. */
  from?: string
}

/** Which version of an item the cloud holds. */
export interface VersionRow {
  id: string
  updated_at: string
  deleted: boolean
}

/**
 * An item as the cloud returns it. If it was deleted, `data` may hold `from`, the time of the version that was deleted.
 */
export interface PulledRow extends VersionRow {
  data: unknown
}
