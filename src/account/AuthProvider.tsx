import type { Session, User } from '@supabase/supabase-js'
import { createContext, type ReactNode, use, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { useStore } from 'zustand'
import * as accounts from '@/account/accounts'
import { account, identityOf, isDeleted, watchAccount } from '@/account/identity'
import { backend } from '@/backend/client'
import { withSessionRetry } from '@/backend/session'

export interface Profile {
  username: string | null
  displayName: string | null
}

async function readProfile(userId: string): Promise<Profile | null> {
  const { data, error } = await withSessionRetry(backend, () =>
    backend.from('my_profile').select('username, display_name').eq('id', userId).maybeSingle(),
  )
  if (error) return null
  // A token outlives its account for a while.
  if (!data && (await isDeleted(userId))) {
    await accounts.leaveDeleted(userId)
    return null
  }
  return { username: data?.username ?? null, displayName: data?.display_name ?? null }
}

export interface Auth {
  session: Session | null
  user: User | null
  profile: Profile | null
  /** Reads the profile again. */
  refreshProfile(): Promise<void>
  loading: boolean
  /** Under whose name stores keep their data; null while that is not known yet, and nothing is to be loaded. */
  identity: string | null
  signInWithPassword: typeof accounts.signInWithPassword
  signUpWithPassword: typeof accounts.signUpWithPassword
  sendEmailCode: typeof accounts.sendEmailCode
  resendSignupCode: typeof accounts.resendSignupCode
  verifyCode: typeof accounts.verifyCode
  sendPasswordReset: typeof accounts.sendPasswordReset
  updatePassword: typeof accounts.updatePassword
  changePassword(proof: accounts.PasswordProof, password: string): Promise<accounts.Outcome>
  sendProofCode(): Promise<accounts.Outcome>
  signOut(): Promise<void>
  deleteAccount(): Promise<accounts.Outcome>
}

const AuthContext = createContext<Auth | null>(null)

export function useAuth(): Auth {
  const auth = use(AuthContext)
  if (!auth) throw new Error('useAuth must be used within an AuthProvider')
  return auth
}

/** For a screen that shows nothing else of the account, and isn't drawn anew with it. At the start, who was here counts. */
export const useSignedIn = (): boolean =>
  useStore(account, ({ session, loading, cachedId }) => session !== null || (loading && !!cachedId))

/** Shows the screens who is signed in, with the profile. */
export function AuthProvider({ children }: { children: ReactNode }) {
  const state = useStore(account)
  const [read, setRead] = useState<{ userId: string; profile: Profile } | null>(null)
  const { session, loading } = state
  const user = session?.user ?? null
  const userId = user?.id
  const email = user?.email
  const token = session?.access_token

  useEffect(watchAccount, [])

  const latestUser = useRef(userId)
  latestUser.current = userId
  const refreshProfile = useCallback(async () => {
    const profile = userId ? await readProfile(userId).catch(() => null) : null
    // An answer for a user who has gone meanwhile must not displace the present one's.
    if (userId && profile && latestUser.current === userId) setRead({ userId, profile })
  }, [userId])

  // A new access token may have rights that the old one had lost.
  // biome-ignore lint/correctness/useExhaustiveDependencies: read again with each token
  useEffect(() => {
    void refreshProfile()
  }, [refreshProfile, token])

  const profile = read && read.userId === userId ? read.profile : null
  const identity = identityOf(state)
  const auth = useMemo<Auth>(
    () => ({
      ...accounts,
      session,
      user: session?.user ?? null,
      profile,
      refreshProfile,
      loading,
      identity,
      changePassword: (proof, password) => accounts.changePassword(email, proof, password),
      sendProofCode: () => accounts.sendProofCode(email),
      deleteAccount: () => accounts.deleteAccount(userId),
    }),
    [session, profile, refreshProfile, loading, identity, email, userId],
  )
  return <AuthContext value={auth}>{children}</AuthContext>
}
