import type { SupabaseClient } from '@supabase/supabase-js'
import { backend } from './client'

export type LazyBackend = Pick<SupabaseClient, 'channel' | 'getChannels' | 'removeChannel'> & {
  auth: Pick<SupabaseClient['auth'], 'getUser' | 'updateUser'>
}

/**
 * Like `backend`, but for modules that load at launch: the client's code runs only when a method is called, so it
 * doesn't delay the first tab.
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
