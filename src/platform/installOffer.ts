/** How the app can be had from a browser: from a store, by the browser's own prompt, or by hand on these phones. */
export interface InstallOffer {
  kind: 'none' | 'store' | 'prompt' | 'ios' | 'android'
  /** The app's page in the store. */
  url?: string
  /** Runs the browser's prompt; "accepted" when the player installed the app. */
  prompt(): Promise<string>
}

const NONE: InstallOffer = { kind: 'none', prompt: async () => 'unavailable' }

/** Browsers offer the installation once, early on: from then on it is kept for whoever asks. */
export function watchInstallOffer(): void {}

export const installOffer = {
  get: (): InstallOffer => NONE,
  on:
    (_listener: () => void): (() => void) =>
    () => {},
}

/** Whether this browser deletes what a page has stored once it wasn't opened for a week, as on iPhones and iPads. */
export const deletesUnvisited = (): boolean => false
