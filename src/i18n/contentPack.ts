import {
  fetchPack,
  hasSameHash,
  isPackEntry,
  type PackEntry,
  type PackFiles,
  readPack,
} from '@/platform/pack'
import { webService } from '@/platform/webService'
import type { ContentPack } from './content'

/** How long to wait for the manifest and for the download. Without a limit, a download may take any time. */
interface Patience {
  manifestMs: number
  downloadMs?: number
}

const WAITED_FOR: Patience = { manifestMs: 4000, downloadMs: 15_000 }
const MEANWHILE: Patience = { manifestMs: 20_000 }

const filesOf = (language: string): PackFiles => ({
  data: `i18n-content-${language}.json`,
  meta: `i18n-content-${language}.meta.json`,
})

/** Limits the wait, not the operation: a late download is still used by the next caller. */
function withTimeout<T>(operation: Promise<T>, ms?: number): Promise<T> {
  if (ms === undefined) return operation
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

const readCache = (language: string) => readPack<ContentPack>(filesOf(language), JSON.parse)

const downloads = new Map<string, Promise<ContentPack>>()

/** Downloads a pack, or waits for its running download: two at a time would write the same file. */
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

/** Looks for a newer pack, which is used from the next start on. */
async function refresh(language: string, cached: { sha256: string }): Promise<void> {
  const entry = await fetchEntry(language)
  if (entry && !hasSameHash(entry, cached)) await download(language, entry)
}

/**
 * Gets a pack from the device, or else from the web service, after calling `onAsking`; null if the service has none.
 */
async function getPack(
  name: string,
  { manifestMs, downloadMs }: Patience,
  onAsking = () => {},
): Promise<ContentPack | null> {
  const cached = await readCache(name)
  if (cached) {
    refresh(name, cached).catch(() => {})
    return cached.pack
  }
  onAsking()
  const entry = await withTimeout(fetchEntry(name), manifestMs)
  return entry ? withTimeout(download(name, entry), downloadMs) : null
}

/** The game texts of a language, or null if they can't be loaded now. Never rejects. */
export const loadContentPack = async (language: string): Promise<ContentPack | null> =>
  language === 'en' ? null : getPack(language, WAITED_FOR).catch(() => null)

/**
 * Name of the pack with a language's rules. They are separate because they are large, and the first screen doesn't need
 * them.
 */
const rulesOf = (language: string) => `${language}-rules`

/**
 * Fetches a language's names while the app is running; `fetchRules` fetches its rules. Rejects if the pack can't be
 * loaded now, and resolves to null if there is none.
 */
export const fetchNames = (language: string, onAsking?: () => void) => getPack(language, MEANWHILE, onAsking)
export const fetchRules = (language: string, onAsking?: () => void) =>
  getPack(rulesOf(language), MEANWHILE, onAsking)

/** Downloads a language's packs ahead of the restart that needs them. Never rejects. */
export async function prefetchContentPack(language: string): Promise<boolean> {
  if (language === 'en') return true
  const fetched = [language, rulesOf(language)].map((name) => getPack(name, WAITED_FOR).catch(() => null))
  return (await Promise.all(fetched)).every(Boolean)
}
