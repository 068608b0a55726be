import { useEffect, useSyncExternalStore } from 'react'
import { downloadProblem, ShownError } from '@/backend/errors'
import { type LoadState, type OnceLoader, useOnceLoader } from '@/backend/onceLoader'
import { tr } from '@/i18n/tr'
import type { DownloadedEdition } from './editionIds'
import { fetchFactions, fetchFactionsNamedIn } from './packedFactions'
import type { EditionId } from './records'
import { dataVersion, subscribeEditions } from './registry'
import { TENTH_EDITION_DOWNLOAD } from './tenth'

// The editions whose datasheets are downloaded once they are needed.

interface EditionDownload extends OnceLoader {
  fetching: () => string
  failed: () => string
}

const DOWNLOADS: Readonly<Record<DownloadedEdition, EditionDownload>> = { '10e': TENTH_EDITION_DOWNLOAD }

/** The download of an edition; undefined if the edition comes with the app, or if the app doesn't know it. */
const downloadOf = (edition: string | undefined): EditionDownload | undefined =>
  edition !== undefined && Object.hasOwn(DOWNLOADS, edition)
    ? DOWNLOADS[edition as DownloadedEdition]
    : undefined

const notFetchedText = () => tr('Couldn’t download the datasheets. Check your connection and try again.')

const notFetched = (): never => {
  throw new ShownError(notFetchedText())
}

/** Loads an edition's datasheets; await it before using them. Browsers fetch even those that come with the app. */
export const ensureDatasheets = (edition: EditionId | undefined): Promise<void> =>
  downloadOf(edition)?.ensure() ?? fetchFactions().catch(notFetched)

/**
 * Runs `make` as soon as the datasheets that the list names have loaded, without waiting for the whole edition. If
 * `make` reads others that are missing, such as those of another faction that a detachment refers to, it runs again
 * once they have been fetched.
 */
export async function runWithDatasheetsOf<T>(
  list: object,
  edition: EditionId | undefined,
  make: () => T | Promise<T>,
): Promise<T> {
  await (downloadOf(edition)?.ensure() ?? fetchFactionsNamedIn(async () => [JSON.stringify(list)]))
  for (;;) {
    try {
      return await make()
    } catch (thrown) {
      if (!(thrown instanceof Promise)) throw thrown
      await thrown
    }
  }
}

/** The message for datasheets that could not be fetched. */
export const datasheetsProblem = (error: unknown, edition: EditionId | undefined): string =>
  downloadProblem(error, downloadOf(edition)?.failed() ?? notFetchedText())

/**
 * Fetches the datasheets of a list, battle or unit whose edition may not be the one on the screen. Re-renders the
 * caller once they are there, and returns the version of the data. Doesn't report failures: a separate screen does.
 */
export function useDatasheetsOf(edition: EditionId | undefined): number {
  useEffect(() => {
    downloadOf(edition)
      ?.ensure()
      .catch(() => {})
  }, [edition])
  return useSyncExternalStore(subscribeEditions, dataVersion, dataVersion)
}

const isMissing = (edition: string | undefined): edition is DownloadedEdition =>
  downloadOf(edition)?.isReady() === false

/** The first of the given editions whose datasheets still have to be loaded. */
export function useMissingEdition(editions: readonly (string | undefined)[]): DownloadedEdition | undefined {
  const missing = () => editions.find(isMissing)
  return useSyncExternalStore(subscribeEditions, missing, missing)
}

export interface EditionData extends LoadState {
  ready: boolean
  /** The text shown while the edition is loading. */
  fetching: string
}

/** Loads the datasheets of an edition when a screen first needs them. */
export function useEditionData(edition: DownloadedEdition): EditionData {
  const { fetching, failed, ...load } = DOWNLOADS[edition]
  const ready = useSyncExternalStore(subscribeEditions, load.isReady, load.isReady)
  return { ready, fetching: fetching(), ...useOnceLoader(load, ready, failed) }
}
