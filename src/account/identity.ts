import type { Session } from '@supabase/supabase-js'
import { createStore } from 'zustand/vanilla'
import { backend } from '@/backend/client'
import { cachedUserId } from '@/backend/storedSession'
import { whenIdle } from '@/platform/idle'

export interface AccountState {
  session: Session | null
  /** The last user known to the device; undefined until the stored session has been read. */
  cachedId: string | null | undefined
  /** Until the backend's client has told for the first time who is signed in. */
  loading: boolean
}

/** Who is signed in. Every change of it comes from the backend client's events. */
export const account = createStore<AccountState>(() => ({
  session: null,
  cachedId: undefined,
  loading: true,
}))

/** Under whose name the device keeps its data; null while that is not known yet, and nothing is to be loaded. */
export function identityOf({ session, cachedId }: AccountState): string | null {
  if (cachedId === undefined) return null
  return session?.user.id ?? cachedId ?? 'anon'
}

/** Finds out who was here last. The start does so before the account is watched. */
export async function recallAccount(): Promise<void> {
  const id = await cachedUserId()
  account.setState(({ cachedId = id }) => ({ cachedId }))
}

/** Keeps the account up to date; returns the function that ends it, after which nobody is known. */
export function watchAccount(): () => void {
  let ended = false
  let unsubscribe = () => {}

  /** Another window may have signed out before this one listened: then no session is stored any more. */
  async function checkStored() {
    const id = await cachedUserId()
    if (!ended && !id && !account.getState().session) account.setState({ cachedId: null })
  }

  function listen() {
    if (ended) return
    const { data } = backend.auth.onAuthStateChange((event, session) => {
      account.setState(({ cachedId }) => ({
        session,
        // Only an explicit sign-out forgets the user: a session that cannot be refreshed does not.
        cachedId: session?.user.id ?? (event === 'SIGNED_OUT' ? null : cachedId),
        loading: false,
      }))
      if (event === 'INITIAL_SESSION' && !session) void checkStored()
    })
    unsubscribe = () => data.subscription.unsubscribe()
  }

  // Listening runs the client's code, for which the first page need not wait.
  if (account.getState().cachedId === undefined) void recallAccount().then(listen)
  else whenIdle(listen)
  return () => {
    ended = true
    unsubscribe()
    account.setState(account.getInitialState())
  }
}

/**
 * Ties a store to the account: its `follow` hears at once who is signed in, and from then on of every change.
 * `userId` is set while that user is signed in to the cloud. Returns the function that ends it.
 */
export function tieToAccount(follow: (identity: string | null, userId: string | null) => void): () => void {
  const tell = (state: AccountState) => follow(identityOf(state), state.session?.user.id ?? null)
  tell(account.getState())
  return account.subscribe((now, before) => {
    // A new token is no new user.
    if (identityOf(now) !== identityOf(before) || now.session?.user.id !== before.session?.user.id) tell(now)
  })
}
