import { useManualView } from '@/prefs/useManualView'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { AutomaticRoundScreen } from './automatic/AutomaticRoundScreen'
import { ManualRoundScreen } from './ManualRoundScreen'

/** A round of the running battle, in the tracker that it was begun with. */
export function RoundScreen() {
  const isManual = useManualView(useBattles(({ session }) => session))
  return isManual ? <ManualRoundScreen /> : <AutomaticRoundScreen />
}
