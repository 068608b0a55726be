import { useEffect, useRef } from 'react'
import { useAuth } from '@/account/AuthProvider'
import { startTelemetry, track } from '@/app-services/telemetry'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { syncOwnedLists } from '@/w40k/battle/public/archive'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { refusedLists, subscribeRefused } from '@/w40k/lists/rosterSync'

const MESSAGE_MAX = 120

/** Reports lists that the service has refused, including those refused while the app was starting. */
function reportRefusals(): () => void {
  let known = new Set<string>()
  const report = () => {
    const entries = refusedLists()
    const [first, ...more] = entries.filter(({ id }) => !known.has(id))
    known = new Set(entries.map(({ id }) => id))
    if (!first) return
    const message = first.message.slice(0, MESSAGE_MAX)
    track('sync_refused', { rows: more.length + 1, code: first.code ?? '', message })
  }
  report()
  return subscribeRefused(report)
}

/** Sends the telemetry of this installation. */
export function TelemetryGate() {
  const userId = useAuth().user?.id
  const { allRosters, loaded } = useRosters(({ allRosters, loaded }) => ({ allRosters, loaded }))
  const { battles, logLoaded } = useBattles(({ battles, loaded }) => ({ battles, logLoaded: loaded }))
  const counts = useRef({ rosters: 0, battles: 0 })
  counts.current = { rosters: allRosters.length, battles: battles.length }
  const claimedFor = useRef<string>(undefined)

  useEffect(() => {
    const ends = [startTelemetry(() => counts.current), reportRefusals()]
    return () => {
      for (const end of ends) end()
    }
  }, [])

  useEffect(() => {
    if (!userId || !loaded || !logLoaded || claimedFor.current === userId) return
    claimedFor.current = userId
    void syncOwnedLists(userId, allRosters)
  }, [userId, loaded, logLoaded, allRosters])
  return null
}
