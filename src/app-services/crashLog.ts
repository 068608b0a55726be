/*
 * Keeps the latest uncaught errors in memory and in storage, so they can still be read after a
 * restart. Each error goes into the in-memory list at once, and the list is saved only after the
 * stored log has been read and merged into it. Reading and recording share one pending promise, so
 * overlapping calls don't read twice.
 */
import { isUnanswered } from '@/backend/errors'
import { kvSet } from '@/platform/kv'
import { storage } from '@/platform/storage'
import { onUncaught } from '@/platform/uncaught'
import { isWebApp } from '@/platform/webApp'

export interface CrashEntry {
  at: string
  source: string
  message: string
  stack?: string
}

const KEY = 'quorvel.crashlog.v1'
const MOST = 6
const STACK_LINES = 12

let entries: CrashEntry[] = []
/** Resolves to whether the stored log could be read; only then may it be written. */
let loading: Promise<boolean> | null = null
let installed = false

function entryOf(source: string, error: unknown): CrashEntry {
  const thrown = error as { message?: unknown; stack?: unknown } | null | undefined
  const entry: CrashEntry = {
    at: new Date().toISOString(),
    source,
    message: String(thrown?.message ?? error ?? 'unknown error'),
  }
  if (typeof thrown?.stack === 'string')
    entry.stack = thrown.stack.split('\n').slice(0, STACK_LINES).join('\n')
  return entry
}

/**
 * Missing, malformed or non-array text gives an empty list, and entries without a text message are
 * dropped, so old or damaged data can't break the merge.
 */
function parsed(text: string | null): CrashEntry[] {
  try {
    const value: unknown = JSON.parse(text ?? '[]')
    return Array.isArray(value) ? value.filter((entry) => typeof entry?.message === 'string') : []
  } catch {
    return []
  }
}

async function load(): Promise<boolean> {
  try {
    const stored = parsed(await storage.get(KEY))
    // Errors recorded during the read are newer than the stored ones.
    entries = [...entries, ...stored].slice(0, MOST)
    return true
  } catch {
    // Lets the next call try the read again. Until one succeeds, nothing is written over the
    // stored log.
    loading = null
    return false
  }
}

export function ensureCrashLogLoaded(): void {
  loading ??= load()
}

export function recordCrash(source: string, error: unknown): void {
  try {
    // Added before the read starts, so load() places it ahead of the stored entries.
    entries = [entryOf(source, error), ...entries].slice(0, MOST)
    ensureCrashLogLoaded()
    // The list is turned into text only after the read, so it includes the merged entries and any
    // errors recorded meanwhile.
    void loading?.then((readable) => (readable ? kvSet(KEY, JSON.stringify(entries)) : undefined))
  } catch {}
}

export const getCrashLog = (): CrashEntry[] => entries

export function crashLogText(): string {
  if (entries.length === 0) return 'No crashes recorded.'
  return entries
    .map(({ at, source, message, stack }) => `[${at}] (${source}) ${message}${stack ? `\n${stack}` : ''}`)
    .join('\n\n')
}

export function installCrashLogger(): void {
  if (installed) return
  installed = true
  ensureCrashLogLoaded()
  onUncaught((error, isFatal) => {
    // Ignore requests that failed without a network: a browser reports these as errors, too.
    if (isWebApp && isUnanswered(error)) return
    recordCrash(isFatal ? 'fatal' : 'error', error)
  })
}
