import { useCallback } from 'react'
import { type PressHandlers, useWayToPage } from '@/ui/wayTo'
import { forces } from '../lists/useHH3Rosters'

/** Links to forces in the editor. Opening a force makes it the active one. */
export function useWayToForce(): (id: string) => PressHandlers {
  const wayTo = useWayToPage()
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
