import { downloadToFile, fileExists, moveFile, readTextFile, removeFile, writeTextFile } from './files'
import { sha256 } from './sha256'
import { webService } from './webService'
import { windowName } from './windows'

/**
 * File names for a data pack that was downloaded from the web service: the pack itself, and its entry in the manifest.
 */
export interface PackFiles {
  data: string
  meta: string
}

/** A data pack, such as the translations for one language, as listed in the web service's manifest. */
export interface PackEntry {
  /** The pack's path on the web service. */
  url: string
  sha256: string
}

export interface StoredPack<T> {
  pack: T
  sha256: string
}

/** The URL must be a path on the web service: "//example.com" would lead to another host. */
export function isPackEntry(value: unknown): value is PackEntry {
  const { url, sha256: hash } = (value ?? {}) as Partial<PackEntry>
  return typeof url === 'string' && /^\/(?!\/)/.test(url) && typeof hash === 'string'
}

export const hasSameHash = (a: PackEntry, b: { sha256: string }): boolean =>
  a.sha256.toLowerCase() === String(b.sha256).toLowerCase()

/** The pack on the device; null when there is none that `parse` accepts. */
export async function readPack<T>(
  files: PackFiles,
  parse: (text: string) => T,
): Promise<StoredPack<T> | null> {
  try {
    const [meta, found] = await Promise.all([readTextFile(files.meta), fileExists(files.data)])
    if (!found) return null
    const hash: string = JSON.parse(meta).sha256
    return { pack: parse(await readTextFile(files.data)), sha256: hash }
  } catch {
    return null
  }
}

/**
 * Downloads a pack and stores it, with `meta` beside it. The older pack stays in place until the new one is complete,
 * checked and parsed.
 */
export async function fetchPack<T>(
  files: PackFiles,
  entry: PackEntry,
  meta: { sha256: string; generatedAt?: string },
  parse: (text: string) => T,
  download: (address: string, file: string) => Promise<number | undefined> = downloadToFile,
): Promise<T> {
  const part = `${files.data}.part${windowName}`
  const status = await download(webService + entry.url, part)
  if (status !== 200) throw new Error(`data download failed (${status ?? 'no response'})`)
  const text = await readTextFile(part)
  if (!hasSameHash(entry, { sha256: await sha256(text) })) {
    await removeFile(part).catch(() => {})
    throw new Error('data integrity check failed; try again')
  }
  const pack = parse(text)
  await moveFile(part, files.data)
  await writeTextFile(files.meta, JSON.stringify(meta))
  return pack
}
