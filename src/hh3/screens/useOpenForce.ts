import { useCallback } from 'react'
import { usePageOpener } from '@/ui/preparedPage'
import { forces } from '../lists/useHH3Rosters'

/** Opens a force in the editor; it is the active one from then on. */
export function useOpenForce(): (id: string) => void {
  const editors = usePageOpener('force/[id]')
  return useCallback(
    (id) => {
      forces.setActive(id)
      editors.open({ id })
    },
    [editors],
  )
}
