import { useRouter } from 'expo-router'
import { use } from 'react'
import { type GameSystemId, gameSystem, markSystemChosen, rememberSystem } from '@/prefs/gameSystems'
import { EditionSwitch } from './editionSwitch'

/** Gives the way into a game system; the next launch opens there as well. Both editions share the HQ, which stays. */
export function useEnterSystem({ atHQ = false } = {}): (id: GameSystemId) => void {
  const router = useRouter()
  const setEdition = use(EditionSwitch)
  return (id) => {
    const system = gameSystem(id)
    rememberSystem(system.id)
    markSystemChosen()
    if (system.edition) setEdition(system.edition)
    if (!system.edition || !atHQ) router.replace(system.appPath)
  }
}
