import { useEffect, useState, useSyncExternalStore } from 'react'
import { appUpdates, type UpdateState } from '@/platform/appUpdates'

/** The state of the update service. */
export const useAppUpdateState = (): UpdateState =>
  useSyncExternalStore(appUpdates.on, appUpdates.state, appUpdates.state)

/** True while the app checks for an update, and from the moment it finds one until the restart. */
export function useIsAppUpdating(): boolean {
  const { checking, downloading, available, pending } = useAppUpdateState()
  return appUpdates.enabled && (checking || downloading || available || pending)
}

const SETTLE_MS = 2500

/** True once no update is expected: other notices wait for that. */
export function useNoUpdateExpected(): boolean {
  const busy = useIsAppUpdating()
  const { checked } = useAppUpdateState()
  const [isQuiet, setQuiet] = useState(false)
  useEffect(() => {
    if (busy) return
    const timer = setTimeout(() => setQuiet(true), SETTLE_MS)
    return () => {
      clearTimeout(timer)
      setQuiet(false)
    }
  }, [busy])
  return !appUpdates.enabled || (!busy && (checked || isQuiet))
}
