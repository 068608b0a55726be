import { downloadText, exists, moveFile, readText, removeFile, writeText } from '@/platform/files'
import { sha256 } from '@/platform/sha256'
import { webService } from '@/platform/webService'
import type { ContentPack } from './content'

interface ManifestEntry {
  url: string
  sha256: string
}

interface ContentPackManifest {
  packs: Partial<Record<string, ManifestEntry>>
}

const MANIFEST_MS = 4000
const DOWNLOAD_MS = 10_000
const PREFETCH_MS = 15_000

const packFile = (language: string) => `i18n-content-${language}.json`
const metaFile = (language: string) => `i18n-content-${language}.meta.json`

/** Stops waiting, not the operation: a late download still serves the next start. */
function withTimeout<T>(operation: Promise<T>, ms: number): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('timed out')), ms)
    operation.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}

async function fetchManifest(): Promise<ContentPackManifest> {
  const response = await fetch(`${webService}/i18n/manifest.json`, { cache: 'no-store' })
  if (!response.ok) throw new Error(`manifest fetch failed (${response.status})`)
  return response.json()
}

async function entryFor(language: string): Promise<ManifestEntry | undefined> {
  return (await withTimeout(fetchManifest(), MANIFEST_MS)).packs[language]
}

async function readCache(language: string): Promise<{ pack: ContentPack; sha256: string } | null> {
  try {
    if (!(await exists(packFile(language)))) return null
    const [meta, pack] = await Promise.all([readText(metaFile(language)), readText(packFile(language))])
    return { pack: JSON.parse(pack), sha256: JSON.parse(meta).sha256 }
  } catch {
    return null
  }
}

const downloads = new Map<string, Promise<ContentPack>>()

/** One download of a language at a time, since they share a file. */
function download(language: string, entry: ManifestEntry): Promise<ContentPack> {
  const running = downloads.get(language)
  if (running) return running
  const started = fetchPack(language, entry).finally(() => downloads.delete(language))
  downloads.set(language, started)
  return started
}

async function fetchPack(language: string, entry: ManifestEntry): Promise<ContentPack> {
  const part = `${packFile(language)}.part`
  const status = await downloadText(webService + entry.url, part)
  if (status !== 200) throw new Error(`pack download failed (${status})`)
  const text = await readText(part)
  if ((await sha256(text)) !== entry.sha256.toLowerCase()) {
    await removeFile(part).catch(() => {})
    throw new Error('pack integrity check failed')
  }
  const pack: ContentPack = JSON.parse(text)
  await moveFile(part, packFile(language))
  await writeText(metaFile(language), JSON.stringify({ sha256: entry.sha256 }))
  return pack
}

/** Looks for a newer pack; it serves from the next start on. */
async function refresh(language: string, cachedSha256: string): Promise<void> {
  const entry = (await fetchManifest()).packs[language]
  if (entry && entry.sha256.toLowerCase() !== String(cachedSha256).toLowerCase())
    await download(language, entry)
}

/** The game texts of a language, or null when they cannot be had now. Never rejects. */
export async function loadContentPack(language: string): Promise<ContentPack | null> {
  if (language === 'en') return null
  const cached = await readCache(language)
  if (cached) {
    refresh(language, cached.sha256).catch(() => {})
    return cached.pack
  }
  try {
    const entry = await entryFor(language)
    return entry ? await withTimeout(download(language, entry), DOWNLOAD_MS) : null
  } catch {
    return null
  }
}

/** Gets a language's pack ahead of the restart that needs it. Never rejects. */
export async function prefetchContentPack(language: string): Promise<boolean> {
  if (language === 'en' || (await readCache(language))) return true
  try {
    const entry = await entryFor(language)
    if (!entry) return false
    await withTimeout(download(language, entry), PREFETCH_MS)
    return true
  } catch {
    return false
  }
}
