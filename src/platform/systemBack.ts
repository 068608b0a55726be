import { BackHandler } from 'react-native'

/** On the system's back action, calls `listener` instead of leaving the page, until the returned function is called. */
export function onSystemBack(listener: () => void): () => void {
  const subscription = BackHandler.addEventListener('hardwareBackPress', () => {
    listener()
    return true
  })
  return () => subscription.remove()
}

/** Steps back to a page that the router doesn't know, from before a reload; only browsers have such pages. */
export const stepBack = (): boolean => false
