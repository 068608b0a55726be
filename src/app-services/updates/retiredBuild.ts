import { appUpdates } from '@/platform/appUpdates'
import { appVersion, runtimeLabel } from '@/platform/environment'
import { isWebApp } from '@/platform/webApp'

/** Installed builds that updates no longer reach. No newer build may use one of these versions. */
export const RETIRED_RUNTIMES: readonly string[] = ['1.0.4']

export const isRetiredRuntime = (version: string | null | undefined): boolean =>
  !!version && RETIRED_RUNTIMES.includes(version)

/** The version of the installed build; none in a browser. */
export const installedRuntime = (): string | null => appUpdates.runtime

/** Which version runs, and where its code came from: "V1.2 · OTA AB12CD34 · 2026-09-25". */
export function buildLabel(): string | undefined {
  if (isWebApp) return [appVersion, runtimeLabel].filter(Boolean).join(' · ')
  const { enabled, embedded, runningId, createdAt } = appUpdates
  const version = `V${appVersion ?? '?'}`
  if (!enabled) return `${version} · DEV`
  if (embedded || !runningId) return `${version} · BASE`
  const update = `${version} · OTA ${runningId.split('-')[0]!.toUpperCase()}`
  return createdAt ? `${update} · ${createdAt.toISOString().slice(0, 10)}` : update
}
