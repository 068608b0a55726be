import Constants from 'expo-constants'
import * as Updates from 'expo-updates'
import { appActivity, onAppActivity } from '@/platform/appState'
import { kvGet, kvSet } from '@/platform/kv'

export const platform = 'android'
export const appVersion: string | undefined = Constants.expoConfig?.version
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

function dateFormatting(): Intl.ResolvedDateTimeFormatOptions | undefined {
  try {
    return Intl.DateTimeFormat().resolvedOptions()
  } catch {
    return undefined
  }
}

export const timezone = (): string | undefined => dateFormatting()?.timeZone
export const locale = (): string | undefined => dateFormatting()?.locale

/** The language of the page that hosts the app, where one does. */
export const pageLanguage = (): string | null => null

/** Only a browser asks which language the app speaks. */
export function tellLanguage(_language: string): void {}

export const readSetting = kvGet
export const writeSetting = kvSet
export const isAutomated = (): boolean => false
export const isProduction = (): boolean => true
export const isForeground = (): boolean => appActivity() === 'active'

export function onEngaged(callback: () => void): () => void {
  callback()
  return () => {}
}

export const onBackground = (callback: () => void): (() => void) =>
  onAppActivity((activity) => {
    if (activity !== 'active') callback()
  })
