import { useEffect, useRef } from 'react'
import { useAuth } from '@/account/AuthProvider'
import { listMyRegistrations } from '@/events/registrations'
import { isSubmitted } from '@/w40k/lists/heldLists'
import { useRosters } from '@/w40k/lists/RostersProvider'

/** Brings the locks that events put on lists up to date, once for each user who has a submitted list. */
export function SubmissionsWatch() {
  const userId = useAuth().user?.id ?? null
  const submitted = useRosters((state) => state.loaded && state.rosters.some(isSubmitted))
  const syncSubmissions = useRosters((state) => state.syncSubmissions)
  const asked = useRef<string | null>(null)
  const current = useRef(userId)
  current.current = userId
  useEffect(() => {
    if (!userId || !submitted || asked.current === userId) return
    asked.current = userId
    void listMyRegistrations(userId).then(({ data }) => {
      // An answer for a user who has left meanwhile must not touch another user's lists.
      if (data && current.current === userId) syncSubmissions(data)
    })
  }, [userId, submitted, syncSubmissions])
  return null
}
