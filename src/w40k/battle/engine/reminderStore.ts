/*
 * Keeps two kinds of reminder settings: row choices in a synced preference, and the mutes of one
 * battle in a memory store backed by device storage. Opening a battle empties that store and then
 * reads its keys; mutes made meanwhile show at once and are replayed over the keys that were read.
 * Reads and writes of mutes pass through one serial queue, so that one change can't overwrite
 * another.
 */
import { useEffect } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { Side } from '@/battle/sides'
import { createSerialQueue } from '@/platform/serialQueue'
import { storage } from '@/platform/storage'
import { pref } from '@/prefs/pref'
import { usePref } from '@/prefs/usePref'
import type { PhaseTrigger } from '../force'
import {
  NO_REMINDERS,
  normalizeReminders,
  type RowReminders,
  reminderMuteKey,
  setReminder,
  stringsIn,
} from '../rules/rows/rowReminders'

// Which reminders the player sees. Settings for all battles are synced; muting for a single battle stays on this
// device.

const rowReminders = pref({
  key: 'rowReminders',
  first: NO_REMINDERS,
  read: normalizeReminders,
  synced: true,
})

export const useRowReminders = (): RowReminders => usePref(rowReminders)[0]

export function setRowReminder(
  ...choice: Parameters<typeof setReminder> extends [unknown, ...infer C] ? C : never
) {
  const change = (reminders: RowReminders) => setReminder(reminders, ...choice)
  // Passes the function, not its result, so that the change can be applied to stored reminders
  // read later. Nothing is set if setReminder returns the same object.
  if (change(rowReminders.get()) !== rowReminders.get()) rowReminders.set(change)
}

// ---- Muted for one battle ----

type Keys = ReadonlySet<string>
type Row = Pick<PhaseTrigger, 'name' | 'unit'>

interface Mutes {
  battle: string
  keys: Keys
  isRead: boolean
}

const MUTES = 'quorvel.battle.reminderMutes:'
const mutes = createStore<Mutes>(() => ({ battle: '', keys: new Set(), isRead: false }))
const inTurn = createSerialQueue()
/** Changes made since the battle was opened. They are applied again to the stored keys once those have been read. */
let changes: ((keys: Keys) => Keys)[] = []

function readKeys(text: string | null): Keys {
  try {
    return new Set(stringsIn(JSON.parse(text ?? '[]')))
  } catch {
    return new Set()
  }
}

export async function loadReminderMutes(battle: string): Promise<void> {
  // A repeated call for the open battle returns at once, even while the first read is still
  // running.
  if (mutes.getState().battle === battle) return
  changes = []
  mutes.setState({ battle, keys: new Set(), isRead: false })
  const stored = await inTurn(() => storage.get(MUTES + battle)).catch(() => null)
  // Another battle may have been opened during the read, and its keys must not be overwritten.
  if (mutes.getState().battle !== battle) return
  mutes.setState({ keys: changes.reduce((keys, change) => change(keys), readKeys(stored)), isRead: true })
}

export function muteReminder(row: Row, seat: Side, muted = true): Promise<void> {
  const key = reminderMuteKey(row, seat)
  const change = (keys: Keys): Keys => {
    // Returning the same set tells the queued write that there is nothing to store.
    if (keys.has(key) === muted) return keys
    return new Set(muted ? [...keys, key] : [...keys].filter((other) => other !== key))
  }
  // The battle is taken now, since another one may be open when the queued write runs.
  const { battle, keys } = mutes.getState()
  changes.push(change)
  mutes.setState({ keys: change(keys) })
  return inTurn(async () => {
    // Starts from storage, because the keys in memory may lack stored ones that haven't been read
    // yet.
    const stored = readKeys(await storage.get(MUTES + battle))
    const next = change(stored)
    if (next !== stored) await storage.set(MUTES + battle, JSON.stringify([...next]))
  }).catch((error) => console.warn('A muted reminder could not be stored', error))
}

/** Keys of the rows muted in the battle; undefined until they have been read. */
export function useReminderMutes(battle: string): Keys | undefined {
  useEffect(() => void loadReminderMutes(battle), [battle])
  return useStore(mutes, (state) => (state.battle === battle && state.isRead ? state.keys : undefined))
}
