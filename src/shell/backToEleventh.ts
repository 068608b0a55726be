import { rememberSystem } from '@/prefs/gameSystems'
import { useEdition } from '@/w40k/data/edition'

/** The way out of a game system that has nothing to show: back to the 11th edition, for the next start too. */
export function useBackToEleventh(): () => void {
  const { setEdition } = useEdition()
  return () => {
    rememberSystem('w40k-11e')
    setEdition('11e')
  }
}
