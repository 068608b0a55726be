import { AppState } from 'react-native'

export type AppActivity = 'active' | 'background' | 'inactive'

export const appActivity = (): AppActivity => AppState.currentState as AppActivity

/** Calls back at each change between foreground and background; returns the function that ends it. */
export function onAppActivity(listener: (activity: AppActivity) => void): () => void {
  const subscription = AppState.addEventListener('change', (state) => listener(state as AppActivity))
  return () => subscription.remove()
}
