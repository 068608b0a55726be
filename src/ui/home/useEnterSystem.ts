import { useRouter } from 'expo-router'
import { use } from 'react'
import { type GameSystemId, gameSystem, markSystemChosen, rememberSystem } from '@/prefs/gameSystems'
import { EditionSwitchContext } from './editionSwitch'

/**
 * Returns a function that enters a game system, which the next launch then opens too. With `atHQ`, a change of edition
 * stays on the HQ, which both editions share.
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
