import type { SupabaseClient } from '@supabase/supabase-js'
import { backend } from './client'

export type LateBackend = Pick<SupabaseClient, 'channel' | 'getChannels' | 'removeChannel'> & {
  auth: Pick<SupabaseClient['auth'], 'getUser' | 'updateUser'>
}

/**
 * The client for what is made with the start and needs it only later: naming `backend` itself would run its code, and
 * the first tab would wait for that.
 */
export const lateBackend: LateBackend = {
  channel: (name, options) => backend.channel(name, options),
  getChannels: () => backend.getChannels(),
  removeChannel: (channel) => backend.removeChannel(channel),
  auth: {
    getUser: (token) => backend.auth.getUser(token),
    updateUser: (changes, options) => backend.auth.updateUser(changes, options),
  },
}
