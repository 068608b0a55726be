import { createSerialQueue } from '@/platform/serialQueue'
import { createSignal } from '@/platform/signal'
import { storage } from '@/platform/storage'
import { noteSaveResult } from '@/platform/unsaved'
import { onOtherWindow, tellOtherWindows } from '@/platform/windows'
import { SYNCED_PREF_KEYS, type SyncedPrefKey } from './syncedKeys'

/** A choice of the player's that all screens share. Components read it with `usePref`. */
export interface Pref<T> {
  get(): T
  /**
   * Takes effect at once. A function is called with the present value, and again with the stored one when the change is
   * written.
   */
  set(next: T | Change<T>): void
  /** Returns the function that unsubscribes. */
  on(listener: () => void): () => void
}

type Change<T> = (before: T) => T

interface Declaration<T, K extends string> {
  /** The storage key, without its prefix "quorvel.prefs.". */
  key: K
  first: NoInfer<T>
  /** Reads the value from a stored text; undefined keeps the present one. */
  read(text: string | null): T | undefined
  /** Whether the preference syncs with the account. The compiler checks this against `SYNCED_PREF_KEYS`. */
  synced: `quorvel.prefs.${K}` extends SyncedPrefKey ? true : false
  /** Whether the stored text is brought into its normal form even before the player changes the value. */
  tidy?: boolean
  /**
   * For a value that changes many times a second, as on a colour wheel: it is stored once it hasn't changed for this
   * long.
   */
  restMs?: number
}

/** What the code that stores the preferences needs to know about each of them. */
interface StoredPref {
  synced: boolean
  /**
   * Applies a stored text, and on top of it the changes that aren't stored yet. Returns the text that has to replace
   * it, if any.
   */
  take(stored: string | null): string | undefined
  /** Called when the text from the last `take` has been stored. */
  settle(): void
  /** Notifies the listeners if the value has changed. */
  tell(): void
}

const held = new Map<string, StoredPref>()
/** Stored texts of preferences that haven't been declared yet, since their page isn't loaded. */
const readAhead = new Map<string, string | null>()
const due = new Set<string>()
const RETRY_MS = 5000
/** Marks the messages by which windows tell each other what they have stored. */
const WINDOWS = 'quorvel.prefs'
let retry: ReturnType<typeof setTimeout> | undefined
const inTurn = createSerialQueue()
const syncedPrefStored = createSignal()
let firstRead: Promise<void> | undefined

export const onSyncedPrefStored = syncedPrefStored.on

/** Resolves once all preferences have been read for the first time, or reading them has failed. */
export function whenPrefsLoaded(): Promise<void> {
  firstRead ??= new Promise((resolve) => {
    void reloadAndSavePrefs(SYNCED_PREF_KEYS, resolve).then(() => resolve())
  })
  return firstRead
}

/**
 * Reads these preferences and those with changes, applies the changes on top of what is stored, and stores the result.
 * If reading fails, nothing is overwritten, and the changes wait for the next call. Resolves to false if something is
 * waiting.
 */
export function reloadAndSavePrefs(keys: readonly string[] = [], onRead = () => {}): Promise<boolean> {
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
      noteSaveResult(due, true)
      for (const key of batch) held.get(key)?.settle()
      for (const key of toWrite) held.get(key)?.tell()
      if (toWrite.length) tellOtherWindows({ store: WINDOWS, keys: toWrite })
      if (toWrite.some((key) => held.get(key)?.synced)) syncedPrefStored.emit()
      return true
    } catch (error) {
      console.warn('Preferences could not be read or stored', error)
      for (const key of batch) due.add(key)
      if (toWrite.length) noteSaveResult(due, false)
      clearTimeout(retry)
      retry = setTimeout(reloadAndSavePrefs, RETRY_MS)
      return false
    }
  })
}

/** Shows what a sync has stored, in the other windows too. */
export function reloadPrefsInAllWindows(keys: readonly string[]): void {
  void reloadAndSavePrefs(keys)
  tellOtherWindows({ store: WINDOWS, keys })
}

onOtherWindow((message) => {
  const { store, keys } = message as { store: string; keys: string[] }
  if (store === WINDOWS) void reloadAndSavePrefs(keys)
})

function textOf(value: unknown): string {
  if (typeof value === 'string') return value
  if (typeof value === 'boolean') return value ? '1' : '0'
  return JSON.stringify(value)
}

/** Declares a preference, which needn't be registered anywhere else. */
export function pref<T, K extends string>(declaration: Declaration<T, K>): Pref<T> {
  const { first, read, synced, tidy, restMs } = declaration
  const key = `quorvel.prefs.${declaration.key}`
  const changed = createSignal()
  let stored: T = first
  /** The player's changes that aren't stored yet. `value` is `stored` with these applied. */
  let changes: Change<T>[] = []
  let settling = 0
  let value: T = first
  let text = textOf(first)
  let told: T = first
  let resting: ReturnType<typeof setTimeout> | undefined

  const storedWith = (some: readonly Change<T>[]) => some.reduce((before, change) => change(before), stored)

  /** Keeps the old value if the new one is equal, so that nothing re-renders. */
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
  if (firstRead) void reloadAndSavePrefs()

  return {
    get: () => value,
    set(next) {
      const change = typeof next === 'function' ? (next as Change<T>) : () => next
      changes.push(change)
      show(change(value))
      tell()
      due.add(key)
      clearTimeout(resting)
      if (restMs) resting = setTimeout(reloadAndSavePrefs, restMs)
      else void reloadAndSavePrefs()
    },
    on: changed.on,
  }
}
