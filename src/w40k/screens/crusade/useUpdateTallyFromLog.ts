import { useAuth } from '@/account/AuthProvider'
import { usePageEffect } from '@/ui/pageOpening'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { publishForceSnapshot } from '@/w40k/lists/crusade/publish'
import type { CrusadeList } from '@/w40k/lists/crusade/records'
import { useRosters } from '@/w40k/lists/RostersProvider'

/**
 * Keeps a force's tally in line with the battle log, even if scores are added or corrected later. Used wherever the
 * tally is shown.
 */
export function useUpdateTallyFromLog(force: CrusadeList | undefined): void {
  const { user, loading } = useAuth()
  const userId = user?.id
  const battles = useBattles((state) => state.battles)
  const settleCrusadeResults = useRosters((state) => state.settleCrusadeResults)
  usePageEffect(() => {
    // Wait until the app knows who is signed in: a corrected tally is sent to the player's events only once.
    if (!force || loading) return
    const results = new Map(battles.map(({ id, result }) => [id, result]))
    const corrected = settleCrusadeResults(force.id, (id) => results.get(id))
    if (corrected) void publishForceSnapshot(userId, corrected, true)
  }, [force, battles, userId, loading, settleCrusadeResults])
}
