import { backend } from '@/backend/client'
import { tr } from '@/i18n/tr'
import { finishBrowserSignIn, openBrowserSignIn, redirectAddress } from '@/platform/browserSignIn'
import { loadGoogleSignIn } from '@/platform/googleSignIn'

interface Result {
  error?: string
}

const resultOf = (error: { message: string } | null): Result => (error ? { error: error.message } : {})

/** Whether this is the window that a browser sign-in has opened. The sign-in continues in the app's own window. */
export const isSignInWindow = finishBrowserSignIn()

/** The client identifier of the native Google sign-in; it isn't set up if this begins with "TODO". */
const googleClientId = process.env.EXPO_PUBLIC_GOOGLE_CLIENT_ID || 'TODO'

/** Signs in with an outside provider in a browser; cancelling is no error. */
export async function signInWithProvider(provider: 'google' | 'discord'): Promise<Result> {
  try {
    const { data, error } = await backend.auth.signInWithOAuth({
      provider,
      options: { redirectTo: redirectAddress, skipBrowserRedirect: true },
    })
    if (error) return resultOf(error)
    if (!data.url) return { error: tr('Couldn’t start sign-in.') }
    const end = await openBrowserSignIn(data.url)
    if (end.type === 'success' && end.url) return await sessionFromUrl(end.url)
    return end.type === 'cancel' || end.type === 'dismiss' ? {} : { error: tr('Sign-in didn’t complete.') }
  } catch (error) {
    return { error: error instanceof Error ? error.message : tr('Sign-in didn’t complete.') }
  }
}

/**
 * Only accepts a code that matches this device's own verifier: a link with ready tokens in it could sign the user in to
 * somebody else's account.
 */
export async function sessionFromUrl(url: string): Promise<Result> {
  const query = new URL(url).searchParams
  const refusal = query.get('error_description')
  if (refusal) return { error: refusal }
  const code = query.get('code')
  if (!code) return { error: tr('Sign-in didn’t return a session.') }
  return resultOf((await backend.auth.exchangeCodeForSession(code)).error)
}

/** Returns undefined if the device has no Google sign-in of its own, or if that failed: the browser is used then. */
export async function signInWithGoogleNative(clientId = googleClientId): Promise<Result | undefined> {
  if (clientId.startsWith('TODO')) return undefined
  let token: string | undefined
  try {
    token = (await loadGoogleSignIn().signIn(clientId)).idToken
  } catch (error) {
    return (error as { code?: string }).code === 'CANCELLED' ? {} : undefined
  }
  if (!token) return { error: tr('Google didn’t return an identity token.') }
  return resultOf((await backend.auth.signInWithIdToken({ provider: 'google', token })).error)
}

export async function signInWithGoogle(): Promise<Result> {
  return (await signInWithGoogleNative()) ?? signInWithProvider('google')
}
