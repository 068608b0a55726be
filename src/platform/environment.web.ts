import { dateFormatting } from './environmentShared'

export * from './environmentShared'

export const platform = 'web'
/** The build writes it into the page (tools/workshop/installable.mjs). */
export const runtimeLabel: string | undefined = globalThis.document?.documentElement.dataset.version

export const updateId = (): string | null => runtimeLabel ?? null

/** The browser's own language; the one of date formatting can differ from it. */
export const locale = (): string | undefined => navigator.language || dateFormatting()?.locale

export const pageLanguage = (): string | null => null

/** Screen readers pronounce the page in this language, and no browser offers to translate it. */
export function tellLanguage(language: string): void {
  document.documentElement.lang = language
}

export const isAutomated = (): boolean => navigator.webdriver === true
export const isProduction = (): boolean => !__DEV__

/** A page counts as used from the first touch or key on. */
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
