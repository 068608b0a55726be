import { tr } from '@/i18n/tr'
import { fetchPack, isPackEntry, isSamePack, type PackEntry, type PackFiles, readPack } from '@/platform/pack'
import { webService } from '@/platform/webService'
import { ShownError } from './errors'
import { downloadWatched, fetchWithTimeout, type OnProgress } from './timeLimits'

/** A game's data that comes as a download. */
export interface DataPack<T> {
  /** Path on the web service. */
  manifest: string
  files: PackFiles
  /** The newest form of the data that this app reads. */
  schema: number
  /** Tells, in English, that the data needs a newer app. */
  tooNew: string
  /** Throws on a text that isn't this data. */
  parse: (text: string) => T
  /** Called with newer data that came while the app was working with older. */
  onNewer: (pack: T) => void
}

interface DataPackManifest extends PackEntry {
  schemaVersion: number
  bytes: number
  generatedAt: string
}

type Announced = Pick<DataPack<unknown>, 'manifest' | 'schema' | 'tooNew'>

async function fetchManifest({ manifest, schema, tooNew }: Announced): Promise<DataPackManifest> {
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
  // Told at once: who waits for data from the device is not told of a download.
  onProgress?.({ received: 0, total: 0 })
  const manifest = await fetchManifest(pack)
  onProgress?.({ received: 0, total: manifest.bytes })
  return download(pack, manifest, onProgress)
}

async function refresh<T>(pack: DataPack<T>, kept: { sha256: string }): Promise<void> {
  const manifest = await fetchManifest(pack)
  if (!isSamePack(manifest, kept)) pack.onNewer(await download(pack, manifest))
}

/** The data from the device, with a look for newer behind it; from the web service where the device has none. */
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
