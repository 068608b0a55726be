import Constants from 'expo-constants'
import * as Updates from 'expo-updates'
import { dateFormatting } from './environmentShared'

export * from './environmentShared'

export const platform = 'android'
export const runtimeLabel: string | undefined = labelOfRunningCode()

function labelOfRunningCode(): string | undefined {
  try {
    if (Updates.updateId) return Updates.updateId.slice(0, 8)
    if (Updates.isEmbeddedLaunch) return 'embedded'
    if (Updates.channel) return Updates.channel
  } catch {}
  const runtime = Constants.expoConfig?.runtimeVersion
  return typeof runtime === 'string' ? runtime : undefined
}

/** The id of the running over-the-air update, if one runs. */
export const updateId = (): string | null => Updates.updateId ?? null

export const locale = (): string | undefined => dateFormatting()?.locale

/** The language of the page that hosts the app, if there is one. */
export const pageLanguage = (): string | null => null

/** Does nothing here: only browsers need to know the app's language. */
export function setPageLanguage(_language: string): void {}

export const isAutomated = (): boolean => false
export const isProduction = (): boolean => true

export function onEngaged(callback: () => void): () => void {
  callback()
  return () => {}
}
