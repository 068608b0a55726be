import { BackHandler } from 'react-native'

/** Takes the system's back action over from the page until the returned function is called. */
export function onSystemBack(listener: () => void): () => void {
  const subscription = BackHandler.addEventListener('hardwareBackPress', () => {
    listener()
    return true
  })
  return () => subscription.remove()
}

/** The pages below are the router's. In a browser there may be others, from before a reload. */
export const stepBack = (): boolean => false
