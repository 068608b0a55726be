import Constants from 'expo-constants'
import { appActivity, onAppActivity } from '@/platform/appState'
import { kvGet, kvSet } from '@/platform/kv'

// The app's version, time zone, settings and activity, which phones and browsers provide in the same way.

export const appVersion: string | undefined = Constants.expoConfig?.version

export function dateFormatting(): Intl.ResolvedDateTimeFormatOptions | undefined {
  try {
    return Intl.DateTimeFormat().resolvedOptions()
  } catch {
    return undefined
  }
}

export const timezone = (): string | undefined => dateFormatting()?.timeZone

export const readSetting = kvGet
export const writeSetting = kvSet
export const isForeground = (): boolean => appActivity() === 'active'

export const onBackground = (callback: () => void): (() => void) =>
  onAppActivity((activity) => {
    if (activity !== 'active') callback()
  })
