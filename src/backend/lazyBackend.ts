import type { SupabaseClient } from '@supabase/supabase-js'
import { backend } from './client'

export type LazyBackend = Pick<SupabaseClient, 'channel' | 'getChannels' | 'removeChannel'> & {
  auth: Pick<SupabaseClient['auth'], 'getUser' | 'updateUser'>
}

/**
 * The client for modules that load at launch but need it only later: using `backend` itself there would run its code,
 * and the first tab would wait for that.
 */
export const lazyBackend: LazyBackend = {
  channel: (name, options) => backend.channel(name, options),
  getChannels: () => backend.getChannels(),
  removeChannel: (channel) => backend.removeChannel(channel),
  auth: {
    getUser: (token) => backend.auth.getUser(token),
    updateUser: (changes, options) => backend.auth.updateUser(changes, options),
  },
}
