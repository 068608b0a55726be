import { sessionStore } from '@/platform/sessionStore'
import { address } from './address'

/** Under which name the client stores the session: its own first choice, known here without the client. */
export const sessionKey = `sb-${new URL(address).hostname.split('.')[0]}-auth-token`

/** The id of the user whose session is stored. The start asks for it before the client has run. */
export async function cachedUserId(): Promise<string | null> {
  try {
    const id: unknown = JSON.parse((await sessionStore.getItem(sessionKey)) || 'null')?.user?.id
    return typeof id === 'string' && id ? id : null
  } catch {
    return null
  }
}
