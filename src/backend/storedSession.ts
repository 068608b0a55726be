import { sessionStore } from '@/platform/sessionStore'
import { address } from './address'

/** The key under which the session is stored: the library's own default. Changing it would sign everybody out. */
export const sessionKey = `sb-${new URL(address).hostname.split('.')[0]}-auth-token`

/** The id of the user whose session is stored. Throws if it can't be read. */
export async function cachedUserId(): Promise<string | null> {
  const text = await sessionStore.getItem(sessionKey)
  try {
    const id: unknown = JSON.parse(text || 'null')?.user?.id
    return typeof id === 'string' && id ? id : null
  } catch {
    return null
  }
}
