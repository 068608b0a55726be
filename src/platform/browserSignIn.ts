import * as Linking from 'expo-linking'
import * as WebBrowser from 'expo-web-browser'

/** The app's own link to which a browser sign-in returns. */
export const redirectAddress = Linking.createURL('auth-callback')

/**
 * Ends the sign-in if this page runs in the window that a browser sign-in has opened, and closes that window. Phones
 * have no such window.
 */
export function finishBrowserSignIn(): boolean {
  return WebBrowser.maybeCompleteAuthSession().type === 'success'
}

/**
 * Shows the provider's sign-in page until it leads back to the app, or the player closes it. `url` is the link back to
 * the app.
 */
export const openBrowserSignIn = (address: string): Promise<{ type: string; url?: string }> =>
  WebBrowser.openAuthSessionAsync(address, redirectAddress)

/** The link that has opened the app. */
export const linkThatOpenedApp = (): Promise<string | null> => Linking.getInitialURL()
