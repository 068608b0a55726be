import { requireNativeModule } from 'expo'

export interface GoogleSignIn {
  signIn(clientId: string): Promise<{ idToken?: string }>
}

/** The device's own Google sign-in; throws in a build that has none. */
export const loadGoogleSignIn = (): GoogleSignIn => requireNativeModule<GoogleSignIn>('NativeGoogleAuth')
