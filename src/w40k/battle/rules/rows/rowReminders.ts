import type { Side } from '@/battle/sides'
import type { PhaseTrigger } from '../../force'
import { isSharedRow, rowKey } from './rowPriorities'

// The rows for which a player has turned reminders on or off, where that differs from the app's default.

interface Bucket {
  /** Rows that every army has: `core` on the player's side, `theirs` on the opponent's. */
  core: readonly string[]
  theirs?: readonly string[]
  lists: Readonly<Record<string, readonly string[]>>
}

export interface RowReminders {
  on: Bucket
  off: Bucket
}

type Row = Pick<PhaseTrigger, 'source' | 'name' | 'unit'>

const EMPTY: Bucket = { core: [], lists: {} }
export const NO_REMINDERS: RowReminders = { on: EMPTY, off: EMPTY }

const reminderKey = ({ source, name, unit }: Row): string => rowKey({ source, name, unit })

function keysAt({ core, theirs = [], lists }: Bucket, list: string, row: Row, seat: Side): readonly string[] {
  if (!isSharedRow(row)) return (Object.hasOwn(lists, list) && lists[list]) || []
  return seat === 'opponent' ? theirs : core
}

function withKey(bucket: Bucket, list: string, row: Row, seat: Side, present: boolean): Bucket {
  const key = reminderKey(row)
  const before = keysAt(bucket, list, row, seat)
  if (before.includes(key) === present) return bucket
  const keys = present ? [...before, key] : before.filter((other) => other !== key)
  if (!isSharedRow(row)) {
    const { [list]: _, ...others } = bucket.lists
    return { ...bucket, lists: keys.length ? { ...others, [list]: keys } : others }
  }
  if (seat === 'me') return { ...bucket, core: keys }
  const { theirs: _, ...others } = bucket
  return keys.length ? { ...others, theirs: keys } : others
}

/** Stores only what differs from the row's default. */
export function setReminder(
  reminders: RowReminders,
  list: string,
  row: Row,
  on: boolean,
  byDefault: boolean,
  seat: Side = 'me',
): RowReminders {
  const differs = on !== byDefault
  const next = {
    on: withKey(reminders.on, list, row, seat, differs && on),
    off: withKey(reminders.off, list, row, seat, differs && !on),
  }
  return next.on === reminders.on && next.off === reminders.off ? reminders : next
}

/** The player's setting for the row; undefined if they haven't changed it. */
export function reminderChoice(
  { on, off }: RowReminders,
  list: string,
  row: Row,
  seat: Side = 'me',
): boolean | undefined {
  const key = reminderKey(row)
  if (keysAt(on, list, row, seat).includes(key)) return true
  return keysAt(off, list, row, seat).includes(key) ? false : undefined
}

// ---- What is stored ----

const fieldsOf = (value: unknown): Record<string, unknown> =>
  typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {}

export const stringsIn = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((text) => typeof text === 'string') : []

function readBucket(value: unknown): Bucket {
  const { core, theirs, lists } = fieldsOf(value)
  const ofTheirs = stringsIn(theirs)
  const ofLists = Object.entries(fieldsOf(lists)).map(([list, keys]) => [list, stringsIn(keys)] as const)
  return {
    core: stringsIn(core),
    ...(ofTheirs.length && { theirs: ofTheirs }),
    lists: Object.fromEntries(ofLists.filter(([, keys]) => keys.length)),
  }
}

export function normalizeReminders(text: string | null): RowReminders {
  try {
    const { on, off } = fieldsOf(JSON.parse(text ?? 'null'))
    return { on: readBucket(on), off: readBucket(off) }
  } catch {
    return NO_REMINDERS
  }
}

/** Key under which a battle stores that the row's reminder is muted. */
export const reminderMuteKey = ({ name, unit = '' }: Pick<Row, 'name' | 'unit'>, seat: Side = 'me'): string =>
  `${seat === 'opponent' ? 'opponent:' : ''}${name}|${unit}`.toLowerCase()
