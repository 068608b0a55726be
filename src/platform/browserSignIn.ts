import * as Linking from 'expo-linking'
import * as WebBrowser from 'expo-web-browser'

/** The app's own link to which a browser sign-in returns. */
export const redirectAddress = Linking.createURL('auth-callback')

/** Closes the window that a browser sign-in has opened for this page; only browsers have one. */
export function finishBrowserSignIn(): boolean {
  return WebBrowser.maybeCompleteAuthSession().type === 'success'
}

/** Shows the provider's page until it leads to the app's link, which is returned, or is closed. */
export const openBrowserSignIn = (address: string): Promise<{ type: string; url?: string }> =>
  WebBrowser.openAuthSessionAsync(address, redirectAddress)

/** The link that has opened the app. */
export const launchLink = (): Promise<string | null> => Linking.getInitialURL()
