import { LinkingContext } from 'expo-router/react-navigation'
import { use, useEffect } from 'react'
import { candidateRoutesFor, type Routes } from './candidateRoutesFor'

/**
 * Gives the router only the routes that an address can match: it compiles the patterns of all its routes again for each
 * page that it opens.
 */
export function useFasterRouteMatching(): void {
  const { options } = use(LinkingContext)
  useEffect(() => {
    const search = options?.getStateFromPath
    if (!search) return
    options.getStateFromPath = (address, config) =>
      search(
        address,
        config && { ...config, screens: candidateRoutesFor(address, config.screens as Routes) as object },
      )
    return () => {
      options.getStateFromPath = search
    }
  }, [options])
}
