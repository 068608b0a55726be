import { useCallback, useState } from 'react'
import { downloadProblem } from '@/backend/errors'
import type { DownloadProgress } from '@/backend/timeLimits'
import { tr } from '@/i18n/tr'
import { usePageEffect } from '@/ui/pageOpening'
import { ensureHH3, getHH3, useHH3Swap } from '../../data/pack'
import type { HH3Data } from '../../data/records'

export interface Download {
  data: HH3Data | undefined
  /** Undefined if the data was already on the device: only a download has progress. */
  progress: DownloadProgress | undefined
  error: string | undefined
  start: () => void
}

/** The game data, with the state of its download. */
export function useHH3DataDownload(): Download {
  useHH3Swap()
  const [progress, setProgress] = useState<DownloadProgress>()
  const [error, setError] = useState<string>()
  const start = useCallback(() => {
    setError(undefined)
    setProgress(undefined)
    ensureHH3(setProgress).catch((problem) =>
      setError(downloadProblem(problem, tr('The Horus Heresy data could not be loaded.'))),
    )
  }, [])
  usePageEffect(() => {
    if (!getHH3()) start()
  }, [start])
  return { data: getHH3(), progress, error, start }
}
