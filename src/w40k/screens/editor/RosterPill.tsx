import { tg } from '@/i18n/content'
import { PointsPill } from '@/lists/PointsPill'
import { rosterPatrol } from '@/w40k/lists/formats/patrolLists'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import { useDeferredRosters } from '@/w40k/lists/RostersProvider'

/** The current points of a list. */
export function RosterPill({ id, onPress }: { id: string; onPress: () => void }) {
  const { used, limit, box } = useDeferredRosters((state) => {
    const roster = state.getRoster(id)
    return {
      used: roster ? rosterPoints(roster) : 0,
      limit: roster?.pointsLimit ?? 0,
      box: roster && rosterPatrol(roster)?.name,
    }
  })
  return <PointsPill used={used} limit={limit} box={box && tg(box)} onPress={onPress} />
}
