import { useRouter } from 'expo-router'
import { useCallback } from 'react'
import { forces } from '../lists/useHH3Rosters'

/** Opens a force in the editor; it is the active one from then on. */
export function useOpenForce(): (id: string) => void {
  const router = useRouter()
  return useCallback(
    (id) => {
      forces.setActive(id)
      router.push({ pathname: '/hh3/force/[id]', params: { id } })
    },
    [router],
  )
}
