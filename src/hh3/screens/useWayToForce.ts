import { useCallback } from 'react'
import { useWayTo, type Way } from '@/ui/preparedPage'
import { forces } from '../lists/useHH3Rosters'

/** Gives the ways to forces in the editor; the one that is opened is the active one from then on. */
export function useWayToForce(): (id: string) => Way {
  const wayTo = useWayTo()
  return useCallback(
    (id) => {
      const way = wayTo('force/[id]', { id })
      return {
        ...way,
        onPress() {
          forces.setActive(id)
          way.onPress()
        },
      }
    },
    [wayTo],
  )
}
