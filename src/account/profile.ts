import { signOutOfDeletedAccount } from '@/account/accounts'
import { isAccountDeleted } from '@/account/identity'
import { backend } from '@/backend/client'
import { withSessionRetry } from '@/backend/session'
import { asRecord, asText } from '@/basics/readers'
import { storage } from '@/platform/storage'

export interface Profile {
  username: string | null
  displayName: string | null
}

const keyOf = (userId: string) => `quorvel.profile.v1:${userId}`

/** The user's names, as stored by the service. The device keeps a copy for starts without a network. */
export async function fetchProfile(userId: string): Promise<Profile | null> {
  const { data, error } = await withSessionRetry(backend, () =>
    backend.from('my_profile').select('username, display_name').eq('id', userId).maybeSingle(),
  )
  if (error) return null
  // If there is no profile, the account may have been deleted: its token stays valid for a while.
  if (!data && (await isAccountDeleted(userId))) {
    await signOutOfDeletedAccount(userId)
    return null
  }
  const profile = { username: data?.username ?? null, displayName: data?.display_name ?? null }
  const [text, kept] = [JSON.stringify(profile), await storage.get(keyOf(userId)).catch(() => null)]
  if (text !== kept) void storage.set(keyOf(userId), text).catch(() => {})
  return profile
}

/** The user's names as stored on this device. Null if there are none, but the service may still have some. */
export async function loadCachedProfile(userId: string): Promise<Profile | null> {
  const kept = asRecord(JSON.parse((await storage.get(keyOf(userId))) ?? 'null'))
  const [username = null, displayName = null] = [asText(kept?.username), asText(kept?.displayName)]
  return username || displayName ? { username, displayName } : null
}
