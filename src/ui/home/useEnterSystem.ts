import { useRouter } from 'expo-router'
import { use } from 'react'
import { type GameSystemId, gameSystem, markSystemChosen, rememberSystem } from '@/prefs/gameSystems'
import { EditionSwitchContext } from './editionSwitch'

/**
 * Returns a function that opens a game system and remembers it for the next launch. With `atHQ`, a switch between 40k's
 * editions stays on the HQ, the home page that both share.
 */
export function useEnterSystem({ atHQ = false } = {}): (id: GameSystemId) => void {
  const router = useRouter()
  const setEdition = use(EditionSwitchContext)
  return (id) => {
    const system = gameSystem(id)
    rememberSystem(system.id)
    markSystemChosen()
    if (system.edition) setEdition(system.edition)
    if (!system.edition || !atHQ) router.replace(system.appPath)
  }
}
