import { useCallback } from 'react'
import { useWayTo, type Way } from '@/ui/preparedPage'
import { forces } from '../lists/useHH3Rosters'

/** Links to forces in the editor. Opening a force makes it the active one. */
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
