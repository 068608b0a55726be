import { useAuth } from '@/account/AuthProvider'
import { usePageEffect } from '@/ui/pageOpening'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { publishForceSnapshot } from '@/w40k/lists/crusade/publish'
import type { CrusadeList } from '@/w40k/lists/crusade/records'
import { useRosters } from '@/w40k/lists/RostersProvider'

/** Wherever a force's tally is shown: it agrees with the battle log, also where scores came later or were corrected. */
export function useLoggedResults(force: CrusadeList | undefined): void {
  const { user, loading } = useAuth()
  const userId = user?.id
  const battles = useBattles((state) => state.battles)
  const settleCrusadeResults = useRosters((state) => state.settleCrusadeResults)
  usePageEffect(() => {
    // Its player's events hear of it once, which takes knowing who that is.
    if (!force || loading) return
    const results = new Map(battles.map(({ id, result }) => [id, result]))
    const corrected = settleCrusadeResults(force.id, (id) => results.get(id))
    if (corrected) void publishForceSnapshot(userId, corrected, true)
  }, [force, battles, userId, loading, settleCrusadeResults])
}
