import { dateFormatting } from './environmentShared'

export * from './environmentShared'

export const platform = 'web'
/** Version of the web app, which the build writes into the page (tools/workshop/installable.mjs). */
export const runtimeLabel: string | undefined = globalThis.document?.documentElement.dataset.version

export const updateId = (): string | null => runtimeLabel ?? null

/** The browser's own language, which may differ from that of date formatting. */
export const locale = (): string | undefined => navigator.language || dateFormatting()?.locale

export const pageLanguage = (): string | null => null

/** Sets the page's language, so that screen readers pronounce it correctly and browsers don't offer to translate it. */
export function setPageLanguage(language: string): void {
  document.documentElement.lang = language
}

export const isAutomated = (): boolean => navigator.webdriver === true
export const isProduction = (): boolean => !__DEV__

/** Calls back at the first touch or key press: only then does a page count as used. */
export function onEngaged(callback: () => void): () => void {
  const events = ['pointerdown', 'keydown'] as const
  const stop = () => {
    for (const event of events) window.removeEventListener(event, engaged)
  }
  const engaged = () => {
    stop()
    callback()
  }
  for (const event of events) window.addEventListener(event, engaged)
  return stop
}
