import { useEffect } from 'react'
import { useAuth } from '@/account/AuthProvider'
import { listMyRegistrations, type Registration } from '@/events/registrations'
import { tr } from '@/i18n/tr'
import { type EditRefusal, onEditRefused } from '@/lists/refusals'
import { onNetworkReturn } from '@/platform/network'
import { onForeground } from '@/sync/times'
import { confirm } from '@/ui/confirm'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { isSubmitted } from '@/w40k/lists/submittedLists'

/** Updates the locks that events put on lists, while the user has a submitted list. */
export function SubmissionsWatch() {
  const userId = useAuth().user?.id
  const submitted = useRosters((state) => state.loaded && state.rosters.some(isSubmitted))
  const syncSubmissions = useRosters((state) => state.syncSubmissions)
  useEffect(() => {
    if (!userId || !submitted) return
    let current = true
    const read = async () => {
      const { data } = await listMyRegistrations(userId)
      // Ignore a late answer for a user who has signed out: it must not change another user's lists.
      if (!data || !current) return
      syncSubmissions(data)
      return data
    }
    /** Tells the player if the lock that refused their edit has been lifted since. */
    const tellIfFree = async ({ name, events = [] }: EditRefusal) => {
      const registrations = await read()
      const holds = ({ eventId, locked }: Registration) =>
        locked && events.some((event) => event.eventId === eventId)
      if (!registrations || registrations.some(holds)) return
      confirm({
        eyebrow: tr('EVENT'),
        title: tr('List Released'),
        message: tr('{event} no longer locks “{name}”. You can lock and unlock it yourself again.', {
          name,
          event: events.map(({ event }) => event).join(', '),
        }),
      })
    }
    void read()
    const ends = [
      onForeground(read),
      onNetworkReturn(read),
      onEditRefused((refusal) => void (refusal.reason === 'submitted' && tellIfFree(refusal))),
    ]
    return () => {
      current = false
      for (const end of ends) end()
    }
  }, [userId, submitted, syncSubmissions])
  return null
}
