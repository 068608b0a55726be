import { backend } from '@/backend/client'
import type { TextStore } from '@/platform/textStore'
import { instantOf } from '@/sync/times'
import { LAST_SYNCED_PREFS_KEY, SYNCED_PREF_KEYS } from './syncedKeys'

type PrefsStorage = Pick<TextStore, 'edit'>

export interface PrefRow {
  key: string
  value: unknown
  updated_at: string
}

/**
 * A preference's value and time at its last sync on this device. The time is empty if that sync was with another user's
 * account.
 */
export interface PrefMeta {
  v: string | null
  at: string
}

export interface PrefDecision {
  /** The value to write on this device; null removes the key. */
  take?: string | null
  send?: string | null
  meta?: PrefMeta
}

const PUSH_AFTER_MS = 1500

let texts: PrefsStorage | null = null
let user: string | null = null
let pushTimer: ReturnType<typeof setTimeout> | undefined
let running: Promise<void> | null = null
let again = false
const listeners = new Set<(keys: readonly string[]) => void>()

/** Gives the sync its access to the stored preferences; without it nothing is synced. */
export function installPrefsCloud(storage: PrefsStorage): void {
  texts = storage
}

export function setPrefsUser(userId: string | null): void {
  if (userId === user) return
  user = userId
  if (userId) void syncPrefs('sign-in')
}

/** Call this when a synced preference has been stored: a sync follows soon. */
export function touchPrefs(): void {
  if (!user) return
  clearTimeout(pushTimer)
  pushTimer = setTimeout(() => void syncPrefs('write'), PUSH_AFTER_MS)
}

/** Calls the listener with the keys that a sync has taken from the account; returns the function that unsubscribes. */
export function onRemotePrefs(listener: (keys: readonly string[]) => void): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

/** Runs a sync; if one is under way, another follows it. */
export function syncPrefs(reason: string): Promise<void> {
  if (running) {
    again = true
    return running
  }
  running = run(reason)
    .catch((error) => console.warn('prefs sync', reason, error))
    .then(() => {
      running = null
      if (!again) return
      again = false
      void syncPrefs('again')
    })
  return running
}

export function rowValue({ value }: Pick<PrefRow, 'value'>): string | null {
  if (value === null || value === undefined) return null
  return typeof value === 'string' ? value : JSON.stringify(value)
}

/**
 * An empty arrangement of a screen's sections. It doesn't count as the player's choice, since devices have sent it even
 * if the player had arranged nothing.
 */
const UNTOUCHED = '{}'

export function mergeOne(
  local: string | null,
  row: PrefRow | undefined,
  meta: PrefMeta | undefined,
  now: string,
): PrefDecision {
  const theirs = row && rowValue(row)
  const isChosenHereAlone = !meta && theirs === UNTOUCHED && local !== null && local !== UNTOUCHED
  if (row && !isChosenHereAlone && (!meta || row.updated_at > meta.at)) {
    const value = rowValue(row)
    const agreed = { v: value, at: row.updated_at }
    return value === local ? { meta: agreed } : { take: value, meta: agreed }
  }
  // Whether the account's value is older than at the last sync, as happens if the service was restored from a backup.
  const isOutdated = row !== undefined && instantOf(row.updated_at) < instantOf(meta?.at)
  // Don't send an unchanged value, unless this account had it at the last sync and has lost it since.
  if (meta && meta.v === local && !isOutdated && (row || local === null || !meta.at)) return {}
  // Don't record a sync if there is no value yet. Otherwise, another device's first value could look older, and be
  // ignored.
  const isUnset = local === null || (local === UNTOUCHED && !meta)
  return isUnset && !row ? {} : { send: local, meta: { v: local, at: now } }
}

interface Meta {
  user: string
  keys: Record<string, PrefMeta | undefined>
  /** The time of the changes that were sent last, as long as it is unknown whether they arrived. */
  sent?: string
}

function readMeta(text: string | null | undefined, user: string): Meta {
  try {
    const stored: Meta | null = JSON.parse(text || 'null')
    if (stored?.keys && typeof stored.keys === 'object') {
      if (stored.user === user) return stored
      const others = Object.entries(stored.keys).map(([key, meta]) => [key, meta && { ...meta, at: '' }])
      return { user, keys: Object.fromEntries(others) }
    }
  } catch {}
  return { user, keys: {} }
}

/**
 * The time for everything that a sync sends. It is later than every row: otherwise, if the clock is behind, the changes
 * would count as old.
 */
function timeOfRun(rows: readonly PrefRow[]): string {
  const newest = rows.reduce((latest, row) => Math.max(latest, instantOf(row.updated_at) || 0), 0)
  return new Date(Math.max(Date.now(), newest + 1)).toISOString()
}

/** Stores the account's newer values on this device. Returns their keys (`taken`), and this device's values to send. */
async function mergeRows(storage: PrefsStorage, userId: string, found: readonly PrefRow[], now: string) {
  const rows = new Map(found.map((row) => [row.key, row]))
  const taken: string[] = []
  const toSend: [key: string, value: string | null][] = []
  await storage.edit([LAST_SYNCED_PREFS_KEY, ...SYNCED_PREF_KEYS], ([metaText, ...texts]) => {
    if (user !== userId) return []
    const { keys: meta, sent } = readMeta(metaText, userId)
    // If the account holds values from this device's last upload, record them as synced: the answer to that upload may
    // have been lost.
    for (const row of found)
      if (sent && instantOf(row.updated_at) === instantOf(sent))
        meta[row.key] = { v: rowValue(row), at: row.updated_at }
    const changes: [key: string, text: string | null][] = []
    SYNCED_PREF_KEYS.forEach((key, at) => {
      const decision = mergeOne(texts[at] ?? null, rows.get(key), meta[key], now)
      if (decision.take !== undefined) {
        changes.push([key, decision.take])
        taken.push(key)
      }
      if (decision.send !== undefined) toSend.push([key, decision.send])
      else if (decision.meta) meta[key] = decision.meta
    })
    const next: Meta = { user: userId, keys: meta, sent: toSend.length ? now : sent }
    const nextText = JSON.stringify(next)
    return nextText === metaText ? changes : [...changes, [LAST_SYNCED_PREFS_KEY, nextText]]
  })
  return { taken, toSend }
}

async function run(reason: string): Promise<void> {
  const storage = texts
  const userId = user
  if (!storage || !userId) return
  const read = await backend.from('user_prefs').select('key, value, updated_at').eq('user_id', userId)
  if (read.error) return console.warn('prefs sync read', reason, read.error.message)
  const now = timeOfRun(read.data)
  const { taken, toSend } = await mergeRows(storage, userId, read.data as PrefRow[], now)
  // Report the account's values before waiting for a slow connection: otherwise, code that still has an old value might
  // write it over the new one.
  if (taken.length) for (const listener of [...listeners]) listener(taken)
  if (!toSend.length) return
  const write = await backend.from('user_prefs').upsert(
    toSend.map(([key, value]) => ({ user_id: userId, key, value, updated_at: now })),
    { onConflict: 'user_id,key' },
  )
  if (write.error) return console.warn('prefs sync write', reason, write.error.message)
  await storage.edit([LAST_SYNCED_PREFS_KEY], ([metaText]) => {
    const { keys, sent } = readMeta(metaText, userId)
    for (const [key, value] of toSend) keys[key] = { v: value, at: now }
    return [
      [LAST_SYNCED_PREFS_KEY, JSON.stringify({ user: userId, keys, sent: sent === now ? undefined : sent })],
    ]
  })
}
