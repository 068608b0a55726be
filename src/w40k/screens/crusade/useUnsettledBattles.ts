import { useMemo } from 'react'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import type { BattleRecord } from '@/w40k/battle/records'
import { unsettledCrusadeGames } from '@/w40k/battle/rules/formats/crusade'
import type { CrusadeList } from '@/w40k/lists/crusade/records'
import { useRosters } from '@/w40k/lists/RostersProvider'

/** The battles of a force that are still to be settled, oldest first. */
export function useUnsettledBattles(force: CrusadeList): BattleRecord[] {
  const battles = useBattles((state) => state.battles)
  const { lists, getRoster } = useRosters((state) => ({
    lists: state.allRosters,
    getRoster: state.getRoster,
  }))
  // biome-ignore lint/correctness/useExhaustiveDependencies: `getRoster` finds other armies once `lists` has changed
  return useMemo(() => unsettledCrusadeGames(battles, force, getRoster), [battles, force, getRoster, lists])
}
