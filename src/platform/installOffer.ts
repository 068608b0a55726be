/**
 * How the app can be installed from a browser: from a store, through the browser's own prompt, or by hand on an iPhone
 * or Android phone.
 */
export interface InstallOffer {
  kind: 'none' | 'store' | 'prompt' | 'ios' | 'android'
  /** The app's page in the store. */
  url?: string
  /** Shows the browser's prompt; resolves to "accepted" if the player installed the app. */
  prompt(): Promise<string>
}

const NONE: InstallOffer = { kind: 'none', prompt: async () => 'unavailable' }

/** Call this at the start: the browser offers to install the app only once, early on. Does nothing in the phone app. */
export function watchInstallOffer(): void {}

export const installOffer = {
  get: (): InstallOffer => NONE,
  on:
    (_listener: () => void): (() => void) =>
    () => {},
}

/** Whether this browser deletes a page's stored data if it isn't opened for a week, as on iPhones and iPads. */
export const browserDeletesUnusedData = (): boolean => false
