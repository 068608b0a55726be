import { useEffect } from 'react'
import { useAuth } from '@/account/AuthProvider'
import { listMyRegistrations } from '@/events/registrations'
import { onEditRefused } from '@/lists/refusals'
import { onNetworkReturn } from '@/platform/network'
import { onForeground } from '@/sync/times'
import { isSubmitted } from '@/w40k/lists/heldLists'
import { useRosters } from '@/w40k/lists/RostersProvider'

/** Brings the locks that events put on lists up to date, while the user has a submitted list. */
export function SubmissionsWatch() {
  const userId = useAuth().user?.id
  const submitted = useRosters((state) => state.loaded && state.rosters.some(isSubmitted))
  const syncSubmissions = useRosters((state) => state.syncSubmissions)
  useEffect(() => {
    if (!userId || !submitted) return
    let current = true
    const read = async () => {
      const { data } = await listMyRegistrations(userId)
      // An answer for a user who has left meanwhile must not touch another user's lists.
      if (data && current) syncSubmissions(data)
    }
    void read()
    const ends = [
      onForeground(read),
      onNetworkReturn(read),
      // The event may have ended since.
      onEditRefused(({ reason }) => void (reason === 'submitted' && read())),
    ]
    return () => {
      current = false
      for (const end of ends) end()
    }
  }, [userId, submitted, syncSubmissions])
  return null
}
