import { useRouter } from 'expo-router'
import { useEdition } from '@/data/edition'
import { type GameSystemId, gameSystem, markSystemChosen, rememberSystem } from '@/data/gameSystems'

/** Gives the way into a game system; the next launch opens there as well. */
export function useEnterSystem(): (id: GameSystemId) => void {
  const router = useRouter()
  const { setEdition } = useEdition()
  return (id) => {
    const system = gameSystem(id)
    rememberSystem(system.id)
    markSystemChosen()
    if (system.edition) setEdition(system.edition)
    router.replace(system.appPath)
  }
}
