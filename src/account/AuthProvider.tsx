import type { Session, User } from '@supabase/supabase-js'
import { createContext, type ReactNode, use, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { useStore } from 'zustand'
import * as accounts from '@/account/accounts'
import { account, identityOf, isSignedIn, watchAccount } from '@/account/identity'
import { fetchProfile, loadCachedProfile, type Profile } from '@/account/profile'

export interface Auth {
  session: Session | null
  user: User | null
  /** The profile as it was last read. It stays while the session can't be renewed. */
  profile: Profile | null
  refreshProfile(): Promise<void>
  loading: boolean
  /**
   * The user id (or "anon") under which stores keep their data. Null while it isn't known yet: load nothing until then.
   */
  identity: string | null
  signInWithPassword: typeof accounts.signInWithPassword
  signUpWithPassword: typeof accounts.signUpWithPassword
  sendEmailCode: typeof accounts.sendEmailCode
  resendSignupCode: typeof accounts.resendSignupCode
  verifyCode: typeof accounts.verifyCode
  sendPasswordReset: typeof accounts.sendPasswordReset
  updatePassword: typeof accounts.updatePassword
  changePassword(proof: accounts.PasswordProof, password: string): Promise<accounts.AccountOutcome>
  sendProofCode(): Promise<accounts.AccountOutcome>
  signOut: typeof accounts.signOut
  deleteAccount(): Promise<accounts.AccountOutcome>
}

const AuthContext = createContext<Auth | null>(null)

export function useAuth(): Auth {
  const auth = use(AuthContext)
  if (!auth) throw new Error('useAuth must be used within an AuthProvider')
  return auth
}

/** Whether the player is signed in. Without a network they may have no session, and so no `user`. */
export const useSignedIn = (): boolean => useStore(account, isSignedIn)

/** Provides the signed-in user and their profile. */
export function AuthProvider({ children }: { children: ReactNode }) {
  const state = useStore(account)
  const [read, setRead] = useState<{ userId: string; profile: Profile } | null>(null)
  const { session, loading } = state
  const user = session?.user ?? null
  const userId = user?.id
  const email = user?.email
  const token = session?.access_token

  useEffect(watchAccount, [])

  const identity = identityOf(state)
  const owner = isSignedIn(state) ? identity : null
  const latestOwner = useRef(owner)
  latestOwner.current = owner
  const refreshProfile = useCallback(async () => {
    const profile = userId ? await fetchProfile(userId).catch(() => null) : null
    // Ignore a late answer for a user who has signed out since.
    if (userId && profile && latestOwner.current === userId) setRead({ userId, profile })
  }, [userId])

  // Fetch the profile again with each new access token: with the old one, this may have failed.
  // biome-ignore lint/correctness/useExhaustiveDependencies: read again with each token
  useEffect(() => {
    void refreshProfile()
  }, [refreshProfile, token])

  useEffect(() => {
    if (!owner) return
    const recall = async () => {
      const profile = await loadCachedProfile(owner).catch(() => null)
      // Show the cached profile, unless the user has changed or the server has already sent a newer profile.
      if (profile && latestOwner.current === owner)
        setRead((known) => (known?.userId === owner ? known : { userId: owner, profile }))
    }
    void recall()
  }, [owner])

  const profile = read && read.userId === owner ? read.profile : null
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
