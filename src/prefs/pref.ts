import { createSignal } from '@/platform/signal'
import { storage } from '@/platform/storage'
import { createTurns } from '@/platform/turns'
import { noteSaving } from '@/platform/unsaved'
import { onOtherWindow, tellOtherWindows } from '@/platform/windows'
import { SYNCED_PREF_KEYS, type SyncedPrefKey } from './syncedKeys'

/** What the player has chosen once for all screens. Components read it with `usePref`. */
export interface Pref<T> {
  get(): T
  /** Shows at once. A function is given the present value, and when it comes to storing, once more what is stored. */
  set(next: T | Change<T>): void
  /** Returns the function that ends it. */
  on(listener: () => void): () => void
}

type Change<T> = (before: T) => T

interface Declaration<T, K extends string> {
  /** Stored under "quorvel.prefs." and this. */
  key: K
  first: NoInfer<T>
  /** The value of a stored text; undefined leaves the present one. */
  read(text: string | null): T | undefined
  /** Whether it follows the account. The compiler compares this with `SYNCED_PREF_KEYS`. */
  synced: `quorvel.prefs.${K}` extends SyncedPrefKey ? true : false
  /** What is stored is brought into its normal form even before the player changes it. */
  tidy?: boolean
  /** For a choice that changes many times a second, as on a colour wheel: stored when it has rested this long. */
  restMs?: number
}

/** A preference as the store handles it. */
interface Held {
  synced: boolean
  /** Takes over a stored text, under the changes that it lacks. Returns the text that has to replace it. */
  take(stored: string | null): string | undefined
  /** What the last `take` returned is stored. */
  settle(): void
  /** Tells the listeners, if the value is another one. */
  tell(): void
}

const held = new Map<string, Held>()
/** Stored texts of preferences that are declared later, by a page that is not loaded yet. */
const readAhead = new Map<string, string | null>()
const due = new Set<string>()
const RETRY_MS = 5000
/** The name under which windows tell each other what they have stored. */
const WINDOWS = 'quorvel.prefs'
let retry: ReturnType<typeof setTimeout> | undefined
const inTurn = createTurns()
const syncedPrefStored = createSignal()
let firstRead: Promise<void> | undefined

export const onSyncedPrefStored = syncedPrefStored.on

/** Resolves when the preferences were read for the first time, all in one go, or could not be. */
export function prefsRead(): Promise<void> {
  firstRead ??= new Promise((resolve) => {
    void settlePrefs(SYNCED_PREF_KEYS, resolve).then(() => resolve())
  })
  return firstRead
}

/**
 * Reads these preferences and those that were changed, makes the changes on top of what is stored, and stores the
 * result. Nothing is written over what could not be read: it waits for the next call. False when something waits.
 */
export function settlePrefs(keys: readonly string[] = [], onRead = () => {}): Promise<boolean> {
  for (const key of keys) due.add(key)
  return inTurn(async () => {
    const batch = [...due]
    due.clear()
    if (!batch.length) return true
    const take = (key: string, stored: string | null = null) => {
      readAhead.set(key, stored)
      return held.get(key)?.take(stored)
    }
    let toWrite: string[] = []
    try {
      const texts = await storage.getMany(batch)
      toWrite = batch.filter((key, at) => take(key, texts[at]) !== undefined)
      for (const key of batch) held.get(key)?.tell()
      onRead()
      // Read once more within the write: another window may have stored its own change since.
      if (toWrite.length)
        await storage.edit(toWrite, (now) =>
          toWrite.flatMap((key, at) => {
            const text = take(key, now[at])
            return text === undefined ? [] : [[key, text] as const]
          }),
        )
      noteSaving(due, true)
      for (const key of batch) held.get(key)?.settle()
      for (const key of toWrite) held.get(key)?.tell()
      if (toWrite.length) tellOtherWindows({ store: WINDOWS, keys: toWrite })
      if (toWrite.some((key) => held.get(key)?.synced)) syncedPrefStored.emit()
      return true
    } catch (error) {
      console.warn('Preferences could not be read or stored', error)
      for (const key of batch) due.add(key)
      if (toWrite.length) noteSaving(due, false)
      clearTimeout(retry)
      retry = setTimeout(settlePrefs, RETRY_MS)
      return false
    }
  })
}

/** Shows what a sync has stored, in the other windows too. */
export function showStoredPrefs(keys: readonly string[]): void {
  void settlePrefs(keys)
  tellOtherWindows({ store: WINDOWS, keys })
}

onOtherWindow((message) => {
  const { store, keys } = message as { store: string; keys: string[] }
  if (store === WINDOWS) void settlePrefs(keys)
})

function textOf(value: unknown): string {
  if (typeof value === 'string') return value
  if (typeof value === 'boolean') return value ? '1' : '0'
  return JSON.stringify(value)
}

/** Declares a preference. Nothing else has to know it. */
export function pref<T, K extends string>(declaration: Declaration<T, K>): Pref<T> {
  const { first, read, synced, tidy, restMs } = declaration
  const key = `quorvel.prefs.${declaration.key}`
  const changed = createSignal()
  let stored: T = first
  /** What the player changed and the store lacks. `value` is `stored` with these. */
  let changes: Change<T>[] = []
  let settling = 0
  let value: T = first
  let text = textOf(first)
  let told: T = first
  let resting: ReturnType<typeof setTimeout> | undefined

  const storedWith = (some: readonly Change<T>[]) => some.reduce((before, change) => change(before), stored)

  /** An equal value stays the same one, so that nothing is drawn again. */
  function show(next: T): void {
    const nextText = textOf(next)
    if (nextText === text) return
    value = next
    text = nextText
  }

  function tell(): void {
    if (told === value) return
    told = value
    changed.emit()
  }

  function take(storedText: string | null): string | undefined {
    const found = read(storedText)
    if (found !== undefined) stored = found
    show(storedWith(changes))
    settling = changes.length
    const isDue = settling > 0 || (tidy && storedText !== null)
    return isDue && text !== storedText ? text : undefined
  }

  function settle(): void {
    stored = storedWith(changes.slice(0, settling))
    changes = changes.slice(settling)
  }

  held.set(key, { synced, take, settle, tell })
  const ahead = readAhead.get(key)
  if (ahead !== undefined) take(ahead)
  due.add(key)
  if (firstRead) void settlePrefs()

  return {
    get: () => value,
    set(next) {
      const change = typeof next === 'function' ? (next as Change<T>) : () => next
      changes.push(change)
      show(change(value))
      tell()
      due.add(key)
      clearTimeout(resting)
      if (restMs) resting = setTimeout(settlePrefs, restMs)
      else void settlePrefs()
    },
    on: changed.on,
  }
}
