import { useEffect, useSyncExternalStore } from 'react'
import { type DataPack, loadDataPack } from '@/backend/dataPack'
import { downloadProblem, ShownError } from '@/backend/errors'
import { type LoadState, oneLoad, useLoad } from '@/backend/oneLoad'
import { tr, trk } from '@/i18n/tr'
import { fetchFactions } from './packedFactions'
import type { Edition, EditionId } from './records'
import { comesWithApp, dataVersion, editionReady, installEdition, subscribeEditions } from './registry'

const TENTH_SUPPORTED_SCHEMA = 1
const TENTH_SCHEMA_MESSAGE = trk(
  'The 10th Edition data needs a newer app version. Update Quorvel and try again.',
)

/** The records inside are trusted: the pack's hash has been checked. */
export function parseTenthPayload(text: string): Edition {
  const data: Partial<Edition> | null = JSON.parse(text)
  if (data?.id !== '10e' || !Array.isArray(data.factions)) throw new Error('10th edition data is malformed')
  if (!(Number(data.schemaVersion) >= 1)) throw new Error('10th edition data carries no schema version')
  if (Number(data.schemaVersion) > TENTH_SUPPORTED_SCHEMA) throw new ShownError(tr(TENTH_SCHEMA_MESSAGE))
  return data as Edition
}

const PACK: DataPack<Edition> = {
  manifest: '/data/10e-manifest.json',
  files: { data: 'tenth-data.json', meta: 'tenth-meta.json' },
  schema: TENTH_SUPPORTED_SCHEMA,
  tooNew: TENTH_SCHEMA_MESSAGE,
  parse: parseTenthPayload,
  onNewer: installEdition,
}

const load = oneLoad(
  () => editionReady('10e'),
  (onProgress) => loadDataPack(PACK, onProgress).then(installEdition),
)

/** Installs the 10th edition. */
export const ensureTenth = load.ensure

const isDownloaded = (edition: EditionId | undefined) => edition !== undefined && !comesWithApp(edition)

const notFetched = (): never => {
  throw new ShownError(tr('Couldn’t download the datasheets. Check your connection and try again.'))
}

/** Before anything is made of the datasheets of an edition. Browsers fetch those that come with the app, too. */
export const ensureDatasheets = (edition: EditionId | undefined): Promise<void> =>
  isDownloaded(edition) ? ensureTenth() : fetchFactions().catch(notFetched)

export interface TenthData extends LoadState {
  ready: boolean
}

export const useTenthReady = (): boolean =>
  useSyncExternalStore(subscribeEditions, load.isReady, load.isReady)

/**
 * Fetches the datasheets of a list, battle or unit whose edition may not be the one on the screen. Who shows them is
 * drawn anew once they are there, and gets the version of the data; a screen of its own tells of a failure.
 */
export function useDatasheetsOf(edition: EditionId | undefined): number {
  useEffect(() => {
    if (isDownloaded(edition)) ensureTenth().catch(() => {})
  }, [edition])
  return useSyncExternalStore(subscribeEditions, dataVersion, dataVersion)
}

const failed = () => tr('The 10th Edition data could not be loaded.')

/** What to tell of a failed `ensureDatasheets`. */
export const datasheetsProblem = (error: unknown): string => downloadProblem(error, failed())

/** Loads the 10th-edition datasheets when a screen first needs them. */
export function useTenthData(): TenthData {
  const ready = useTenthReady()
  return { ready, ...useLoad(load, ready, failed) }
}
