import { downloadToFile, removeFile } from '@/platform/files'
import { TimedOut } from './errors'

export const FETCH_MS = 20_000
export const STALL_MS = 30_000

/** Limits the time until the response begins; reading it has no limit. */
export async function fetchWithTimeout(
  address: string,
  options: RequestInit = {},
  ms = FETCH_MS,
): Promise<Response> {
  const abort = new AbortController()
  let late = false
  const timer = setTimeout(() => {
    late = true
    abort.abort()
  }, ms)
  try {
    return await fetch(address, { ...options, signal: abort.signal })
  } catch (error) {
    throw late ? new TimedOut('request') : error
  } finally {
    clearTimeout(timer)
  }
}

export interface CancellableJob<T> {
  run: () => Promise<T>
  cancel: () => unknown
}

interface WatchOptions {
  stallMs?: number
  /** Called if the job has stalled, which means that it showed no progress for `stallMs`. */
  cleanup?: () => unknown
}

/**
 * Runs a job that has to show progress by calling `alive`. If it stalls, it has failed, whatever it reports afterwards.
 */
export async function runWatched<T>(
  createJob: (alive: () => void) => CancellableJob<T>,
  { stallMs = STALL_MS, cleanup }: WatchOptions = {},
): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined
  let stalled = false
  const quietly = async (action?: () => unknown) => {
    try {
      await action?.()
    } catch {
      // Ignore errors while cancelling or cleaning up a stalled job: the caller only needs to know that it has stalled.
    }
  }
  const alive = () => {
    clearTimeout(timer)
    if (stalled) return
    timer = setTimeout(() => {
      stalled = true
      void quietly(job.cancel)
    }, stallMs)
  }
  const job = createJob(alive)
  alive()
  try {
    const result = await job.run()
    if (!stalled) return result
  } catch (error) {
    if (!stalled) throw error
  } finally {
    clearTimeout(timer)
  }
  await quietly(cleanup)
  throw new TimedOut('download')
}

export interface DownloadProgress {
  received: number
  total: number
}

export type OnProgress = (progress: DownloadProgress) => void

interface DownloadOptions {
  /** Size of the file in bytes, if known before the server reports it. */
  expected?: number
  onProgress?: OnProgress
  stallMs?: number
}

/** Downloads an address into a file and returns the HTTP status; undefined if there was none. */
export function downloadWatched(
  address: string,
  file: string,
  { expected, onProgress, stallMs }: DownloadOptions = {},
): Promise<number | undefined> {
  return runWatched(
    (alive) => {
      const abort = new AbortController()
      const progress = (received: number, announced: number) => {
        alive()
        onProgress?.({ received, total: expected || announced })
      }
      return {
        run: () => downloadToFile(address, file, { onProgress: progress, signal: abort.signal }),
        cancel: () => abort.abort(),
      }
    },
    { stallMs, cleanup: () => removeFile(file) },
  )
}
