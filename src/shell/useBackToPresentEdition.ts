import { DEFAULT_GAME_SYSTEM, rememberSystem } from '@/prefs/gameSystems'
import { useEdition } from '@/w40k/data/edition'
import { PRESENT_EDITION } from '@/w40k/data/editionIds'

/**
 * Returns a function that switches to the present edition, and remembers this for the next start. It lets players leave
 * an edition whose datasheets aren't available.
 */
export function useBackToPresentEdition(): () => void {
  const { setEdition } = useEdition()
  return () => {
    rememberSystem(DEFAULT_GAME_SYSTEM.id)
    setEdition(PRESENT_EDITION)
  }
}
