import { PRESENT_SYSTEM, rememberSystem } from '@/prefs/gameSystems'
import { useEdition } from '@/w40k/data/edition'
import { PRESENT_EDITION } from '@/w40k/data/editionIds'

/** For a game system that has nothing to show: returns to the present edition, for the next start too. */
export function useBackToPresentEdition(): () => void {
  const { setEdition } = useEdition()
  return () => {
    rememberSystem(PRESENT_SYSTEM.id)
    setEdition(PRESENT_EDITION)
  }
}
