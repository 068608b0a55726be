import { fetchPack, isPackEntry, isSamePack, type PackEntry, type PackFiles, readPack } from '@/platform/pack'
import { webService } from '@/platform/webService'
import type { ContentPack } from './content'

const MANIFEST_MS = 4000
const DOWNLOAD_MS = 10_000
const PREFETCH_MS = 15_000

const filesOf = (language: string): PackFiles => ({
  data: `i18n-content-${language}.json`,
  meta: `i18n-content-${language}.meta.json`,
})

/** Stops waiting, not the operation: a late download still serves the next start. */
function withTimeout<T>(operation: Promise<T>, ms: number): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('timed out')), ms)
    operation.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}

async function fetchEntry(language: string): Promise<PackEntry | undefined> {
  const response = await fetch(`${webService}/i18n/manifest.json`, { cache: 'no-store' })
  if (!response.ok) throw new Error(`manifest fetch failed (${response.status})`)
  const entry: unknown = (await response.json()).packs[language]
  return isPackEntry(entry) ? entry : undefined
}

const entryFor = (language: string) => withTimeout(fetchEntry(language), MANIFEST_MS)

const readCache = (language: string) => readPack<ContentPack>(filesOf(language), JSON.parse)

const downloads = new Map<string, Promise<ContentPack>>()

/** One download of a language at a time, since they share a file. */
function download(language: string, entry: PackEntry): Promise<ContentPack> {
  const running = downloads.get(language)
  if (running) return running
  const started = fetchPack<ContentPack>(
    filesOf(language),
    entry,
    { sha256: entry.sha256 },
    JSON.parse,
  ).finally(() => downloads.delete(language))
  downloads.set(language, started)
  return started
}

/** Looks for a newer pack; it serves from the next start on. */
async function refresh(language: string, cached: { sha256: string }): Promise<void> {
  const entry = await fetchEntry(language)
  if (entry && !isSamePack(entry, cached)) await download(language, entry)
}

type Limit = <T>(operation: Promise<T>, ms: number) => Promise<T>
const unlimited: Limit = (operation) => operation

/** From the device, else from the web service; null where that has none. */
async function getPack(name: string, within: Limit): Promise<ContentPack | null> {
  const cached = await readCache(name)
  if (cached) {
    refresh(name, cached).catch(() => {})
    return cached.pack
  }
  const entry = await within(fetchEntry(name), MANIFEST_MS)
  return entry ? within(download(name, entry), DOWNLOAD_MS) : null
}

/** The game texts of a language, or null when they cannot be had now. Never rejects. */
export const loadContentPack = async (language: string): Promise<ContentPack | null> =>
  language === 'en' ? null : getPack(language, withTimeout).catch(() => null)

/**
 * What rules say is a pack of its own: most of the texts, and the first screen shows none of them. Both find a text by its
 * English words, so one may be newer than the other until the next start.
 */
const rulesOf = (language: string) => `${language}-rules`

/** These take as long as it takes, and reject when a pack cannot be had now; null where there is none. */
export const fetchNames = (language: string) => getPack(language, unlimited)
export const fetchRules = (language: string) => getPack(rulesOf(language), unlimited)

/** Gets a language's packs ahead of the restart that needs them. Never rejects. */
export async function prefetchContentPack(language: string): Promise<boolean> {
  if (language === 'en') return true
  const got = await Promise.all([language, rulesOf(language)].map(prefetch))
  return got.every(Boolean)
}

async function prefetch(language: string): Promise<boolean> {
  if (await readCache(language)) return true
  try {
    const entry = await entryFor(language)
    if (!entry) return false
    await withTimeout(download(language, entry), PREFETCH_MS)
    return true
  } catch {
    return false
  }
}
