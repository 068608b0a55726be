import { useEffect, useState } from 'react'
import { lazyWhenIdle } from '@/ui/lazyWhenIdle'
import { onRosterEvent } from '@/w40k/lists/events'
import { useRosters } from '@/w40k/lists/RostersProvider'

/** How long these services wait, so that they don't slow down the first screen and what it still fetches. */
const LATER_MS = 3000

const LateServices = lazyWhenIdle(() => import('./lateServices'))

/**
 * Marks the news as read for players who create or import their first list, maybe from a link: the present release has
 * changed nothing that they knew.
 */
function usePassOverNews(): void {
  const isNewcomer = useRosters(({ loaded, allRosters }) => loaded && !allRosters.length)
  useEffect(() => {
    if (!isNewcomer) return
    return onRosterEvent(({ type }) => {
      if (type !== 'created' && type !== 'imported') return
      import('@/app-services/news/seen').then(({ markNewsSeen }) => markNewsSeen()).catch(() => {})
    })
  }, [isNewcomer])
}

/** Background services of the app: it looks for new versions, and tells the service that it is in use. */
export function AppServices() {
  const [due, setDue] = useState(false)
  usePassOverNews()
  useEffect(() => {
    const timer = setTimeout(() => setDue(true), LATER_MS)
    return () => clearTimeout(timer)
  }, [])
  return due && <LateServices />
}
