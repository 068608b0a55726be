import { useEffect, useState } from 'react'
import { lazyWhenIdle } from '@/ui/lazyWhenIdle'
import { onRosterEvent } from '@/w40k/lists/events'
import { useRosters } from '@/w40k/lists/RostersProvider'

/** How long these services wait, so that they don't slow down the first screen and what it still fetches. */
const LATER_MS = 3000

const LateServices = lazyWhenIdle(() => import('./lateServices'))

/** Marks the app's news as read when new players create or import their first list: for them, nothing has changed. */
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

/** Starts background services, such as the check for new versions, a few seconds after the app. */
export function AppServices() {
  const [due, setDue] = useState(false)
  usePassOverNews()
  useEffect(() => {
    const timer = setTimeout(() => setDue(true), LATER_MS)
    return () => clearTimeout(timer)
  }, [])
  return due && <LateServices />
}
