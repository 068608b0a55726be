// The lock that protects a list from changes, set by its player or by an event.

interface Lockable {
  locked?: boolean
}

export const isLocked = (record: Lockable): boolean => record.locked === true

export function withoutLock<T extends Lockable>(record: T): T {
  const { locked: _, ...rest } = record
  return rest as T
}

export const withLock = <T extends Lockable>(record: T, locked: boolean): T =>
  locked ? { ...record, locked: true } : withoutLock(record)
