import type { Session, User } from '@supabase/supabase-js'
import {
  createContext,
  type ReactNode,
  use,
  useCallback,
  useEffect,
  useMemo,
  useReducer,
  useRef,
  useState,
} from 'react'
import * as accounts from '@/account/accounts'
import { type CachedId, nextCachedId, resolveIdentity } from '@/account/identity'
import { backend, cachedUserId } from '@/backend/client'
import { withSessionRetry } from '@/backend/session'

export { nextCachedId, resolveIdentity } from '@/account/identity'
export { cachedUserId } from '@/backend/client'

export interface Profile {
  username: string | null
  displayName: string | null
}

interface AuthState {
  session: Session | null
  cachedId: CachedId
  /** Until the first session read has settled or the first auth event has arrived. */
  loading: boolean
}

type AuthEvent =
  | { type: 'cached'; userId: string | null }
  | { type: 'read'; session: Session | null }
  | { type: 'unreadable' }
  | { type: 'changed'; event: string; session: Session | null }

function nextState(state: AuthState, action: AuthEvent): AuthState {
  switch (action.type) {
    case 'cached':
      return state.cachedId === undefined ? { ...state, cachedId: action.userId } : state
    case 'read':
      return { ...state, session: action.session, loading: false }
    case 'unreadable':
      return { ...state, loading: false }
    case 'changed': {
      const cachedId = nextCachedId(state.cachedId, action.event, action.session?.user.id)
      return { session: action.session, cachedId, loading: false }
    }
  }
}

async function readProfile(userId: string): Promise<Profile | null> {
  const { data, error } = await withSessionRetry(backend, () =>
    backend.from('profiles').select('username, display_name').eq('id', userId).maybeSingle(),
  )
  if (error) return null
  return { username: data?.username ?? null, displayName: data?.display_name ?? null }
}

export interface Auth {
  session: Session | null
  user: User | null
  profile: Profile | null
  /** Reads the profile again; answers it, or null when it could not be read. */
  refreshProfile(): Promise<Profile | null>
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

/** Owns the sign-in state; every change of it comes from the backend client's events. */
export function AuthProvider({ children }: { children: ReactNode }) {
  const [state, dispatch] = useReducer(nextState, { session: null, cachedId: undefined, loading: true })
  const [read, setRead] = useState<{ userId: string; profile: Profile } | null>(null)
  const { session, cachedId, loading } = state
  const user = session?.user ?? null
  const userId = user?.id
  const email = user?.email
  const token = session?.access_token

  useEffect(() => {
    let gone = false
    const act = (action: AuthEvent) => {
      if (!gone) dispatch(action)
    }
    void cachedUserId().then((id) => act({ type: 'cached', userId: id }))
    backend.auth.getSession().then(
      ({ data }) => act({ type: 'read', session: data.session }),
      () => act({ type: 'unreadable' }),
    )
    const { data } = backend.auth.onAuthStateChange((event, next) =>
      act({ type: 'changed', event, session: next }),
    )
    return () => {
      gone = true
      data.subscription.unsubscribe()
    }
  }, [])

  const latestUser = useRef(userId)
  latestUser.current = userId
  const refreshProfile = useCallback(async () => {
    const profile = userId ? await readProfile(userId).catch(() => null) : null
    // An answer for a user who has gone meanwhile must not displace the present one's.
    if (userId && profile && latestUser.current === userId) setRead({ userId, profile })
    return profile
  }, [userId])

  // A new access token may have rights that the old one had lost.
  // biome-ignore lint/correctness/useExhaustiveDependencies: read again with each token
  useEffect(() => {
    void refreshProfile()
  }, [refreshProfile, token])

  const profile = read && read.userId === userId ? read.profile : null
  const identity = resolveIdentity(cachedId, userId)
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
