import { tr } from '@/i18n/tr'
import {
  fetchPack,
  hasSameHash,
  isPackEntry,
  type PackEntry,
  type PackFiles,
  readPack,
} from '@/platform/pack'
import { webService } from '@/platform/webService'
import { ShownError } from './errors'
import { downloadWatched, fetchWithTimeout, type OnProgress } from './timeLimits'

/** The data of a game, downloaded from the web service. */
export interface DataPack<T> {
  /** Path on the web service. */
  manifest: string
  files: PackFiles
  /** The newest schema of the data that this app can read. */
  schema: number
  /** Message, in English, that the data needs a newer app. */
  tooNew: string
  /** Throws if the text isn't valid data of this pack. */
  parse: (text: string) => T
  /** Called with newer data that arrives while the app is working with older data. */
  onNewer: (pack: T) => void
}

interface DataPackManifest extends PackEntry {
  schemaVersion: number
  bytes: number
  generatedAt: string
}

type ManifestSource = Pick<DataPack<unknown>, 'manifest' | 'schema' | 'tooNew'>

async function fetchManifest({ manifest, schema, tooNew }: ManifestSource): Promise<DataPackManifest> {
  const response = await fetchWithTimeout(webService + manifest, { cache: 'no-store' })
  if (!response.ok) throw new Error(`manifest fetch failed (${response.status})`)
  const told: DataPackManifest | null = await response.json()
  if (told && told.schemaVersion > schema) throw new ShownError(tr(tooNew))
  if (!isPackEntry(told)) throw new Error('the manifest is malformed')
  return told
}

function download<T>(pack: DataPack<T>, manifest: DataPackManifest, onProgress?: OnProgress): Promise<T> {
  const { bytes: expected, sha256, generatedAt } = manifest
  return fetchPack(pack.files, manifest, { sha256, generatedAt }, pack.parse, (address, file) =>
    downloadWatched(address, file, { expected, onProgress }),
  )
}

async function fetchNewest<T>(pack: DataPack<T>, onProgress?: OnProgress): Promise<T> {
  // Report the download as soon as it starts: this tells a waiting page that the data isn't on the device.
  onProgress?.({ received: 0, total: 0 })
  const manifest = await fetchManifest(pack)
  onProgress?.({ received: 0, total: manifest.bytes })
  return download(pack, manifest, onProgress)
}

async function refresh<T>(pack: DataPack<T>, kept: { sha256: string }): Promise<void> {
  const manifest = await fetchManifest(pack)
  if (!hasSameHash(manifest, kept)) pack.onNewer(await download(pack, manifest))
}

/**
 * Returns the data from the device, and looks for a newer version in the background. Downloads the data first if the
 * device has none, or only an old schema.
 */
export async function loadDataPack<T extends { schemaVersion?: number }>(
  pack: DataPack<T>,
  onProgress?: OnProgress,
): Promise<T> {
  const kept = await readPack(pack.files, pack.parse)
  if (!kept) return fetchNewest(pack, onProgress)
  const { schemaVersion = pack.schema } = kept.pack
  if (schemaVersion < pack.schema) return fetchNewest(pack, onProgress).catch(() => kept.pack)
  refresh(pack, kept).catch(() => {})
  return kept.pack
}
