import { AppState } from 'react-native'

export type AppActivity = 'active' | 'background' | 'inactive'

export const appActivity = (): AppActivity => AppState.currentState as AppActivity

/** Calls back each time the app changes between foreground and background; returns the function that unsubscribes. */
export function onAppActivity(listener: (activity: AppActivity) => void): () => void {
  const subscription = AppState.addEventListener('change', (state) => listener(state as AppActivity))
  return () => subscription.remove()
}
