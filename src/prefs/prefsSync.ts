import { backend } from '@/backend/client'
import { instant } from '@/sync/times'
import { SYNCED_PREF_KEYS } from './syncedKeys'

export interface PrefsStorage {
  get(key: string): Promise<string | null | undefined>
  set(key: string, value: string): Promise<void>
  remove(key: string): Promise<void>
}

export interface PrefRow {
  key: string
  value: unknown
  updated_at: string
}

/** The value that both sides last agreed on, and its time. */
export interface PrefMeta {
  v: string | null
  at: string
}

export interface PrefDecision {
  /** To be written here; null removes the key. */
  take?: string | null
  send?: string | null
  meta?: PrefMeta
}

const META_KEY = 'quorvel.prefs.cloud.v1'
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

/** Sends the synced preferences soon after one of them was stored. */
export function touchPrefs(): void {
  if (!user) return
  clearTimeout(pushTimer)
  pushTimer = setTimeout(() => void syncPrefs('write'), PUSH_AFTER_MS)
}

/** Calls the listener with the keys that a sync took from the account; returns the function that ends it. */
export function onRemotePrefs(listener: (keys: readonly string[]) => void): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

/** Runs a sync, or one more after the one that is under way. */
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

export function mergeOne(
  local: string | null,
  row: PrefRow | undefined,
  meta: PrefMeta | undefined,
  now: string,
): PrefDecision {
  if (row && (!meta || row.updated_at > meta.at)) {
    const value = rowValue(row)
    const agreed = { v: value, at: row.updated_at }
    return value === local ? { meta: agreed } : { take: value, meta: agreed }
  }
  if (meta && meta.v === local && (row || local === null)) return {}
  // Nothing is agreed on where neither side has a value: whatever comes first counts, of whatever time it is.
  return local === null && !row ? {} : { send: local, meta: { v: local, at: now } }
}

interface Meta {
  user: string
  keys: Record<string, PrefMeta | undefined>
  /** The time of what was sent last, while it isn't known whether it arrived. */
  sent?: string
}

/** What was agreed with another user's account says nothing about this one's. */
async function readMeta(storage: PrefsStorage, user: string): Promise<Meta> {
  try {
    const stored = JSON.parse((await storage.get(META_KEY)) || 'null')
    if (stored?.user === user && stored.keys && typeof stored.keys === 'object') return stored
  } catch {}
  return { user, keys: {} }
}

const writeMeta = (storage: PrefsStorage, meta: Meta): Promise<void> =>
  storage.set(META_KEY, JSON.stringify(meta)).catch(() => {})

/** Later than every row: with a clock that is behind, what is sent would count as old news. */
function timeOfRun(rows: readonly PrefRow[]): string {
  const newest = rows.reduce((latest, row) => Math.max(latest, instant(row.updated_at) || 0), 0)
  return new Date(Math.max(Date.now(), newest + 1)).toISOString()
}

async function run(reason: string): Promise<void> {
  const storage = texts
  const userId = user
  if (!storage || !userId) return
  const read = await backend.from('user_prefs').select('key, value, updated_at').eq('user_id', userId)
  if (read.error) return console.warn('prefs sync read', reason, read.error.message)
  const rows = new Map((read.data as PrefRow[]).map((row) => [row.key, row]))
  const { keys: meta, sent } = await readMeta(storage, userId)
  // What this device sent itself is no news, though it never heard that it had arrived.
  for (const row of read.data as PrefRow[])
    if (sent && instant(row.updated_at) === instant(sent))
      meta[row.key] = { v: rowValue(row), at: row.updated_at }
  const now = timeOfRun(read.data)
  let taken: string[] = []
  const tellTaken = () => {
    const keys = taken
    taken = []
    if (keys.length) for (const listener of [...listeners]) listener(keys)
  }
  const toSend: { user_id: string; key: string; value: string | null; updated_at: string }[] = []
  let unanswered = sent
  try {
    for (const key of SYNCED_PREF_KEYS) {
      const local = (await storage.get(key)) ?? null
      if (user !== userId) return
      const decision = mergeOne(local, rows.get(key), meta[key], now)
      if (decision.take !== undefined) {
        if (decision.take === null) await storage.remove(key)
        else await storage.set(key, decision.take)
        taken.push(key)
      }
      if (decision.send !== undefined)
        toSend.push({ user_id: userId, key, value: decision.send, updated_at: now })
      else if (decision.meta) meta[key] = decision.meta
    }
    // Before a slow connection is waited for: who holds an old value may write it over the taken one meanwhile.
    tellTaken()
    if (toSend.length) {
      // Noted before it goes out: the app may be closed before the answer comes.
      unanswered = now
      await writeMeta(storage, { user: userId, keys: meta, sent: now })
      const write = await backend.from('user_prefs').upsert(toSend, { onConflict: 'user_id,key' })
      if (write.error) return console.warn('prefs sync write', reason, write.error.message)
      unanswered = undefined
      for (const { key, value } of toSend) meta[key] = { v: value, at: now }
    }
  } finally {
    await writeMeta(storage, { user: userId, keys: meta, sent: unanswered })
    tellTaken()
  }
}
