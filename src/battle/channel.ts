import type { RealtimeChannel, RealtimeChannelOptions, SupabaseClient } from '@supabase/supabase-js'
import { asRecord, type UnknownRecord } from '@/basics/readers'
import { logSync } from './syncLog'

/** The part of the backend's client that links between phones use. */
export type ChannelClient = Pick<SupabaseClient, 'channel' | 'getChannels' | 'removeChannel'>

const RETRY_MS = { first: 2500, longest: 10_000 }

export const backoffDelay = ({ first, longest }: typeof RETRY_MS, times: number) =>
  Math.min(first * 2 ** times, longest)

/** How long to wait before reopening a channel that has failed this many times. */
export const retryDelay = (failures: number): number => backoffDelay(RETRY_MS, failures)

/** Whether some part of the app has joined the channel, or is joining it. */
export const isInUse = (client: ChannelClient, name: string): boolean =>
  client
    .getChannels()
    .some(({ topic, state }) => topic === `realtime:${name}` && (state === 'joined' || state === 'joining'))

/**
 * Opens a new channel and removes any old one of the same name, which the client would otherwise return with its old
 * handlers.
 */
export function freshChannel(
  client: ChannelClient,
  name: string,
  options: RealtimeChannelOptions,
): RealtimeChannel {
  for (const stale of client.getChannels().filter(({ topic }) => topic === `realtime:${name}`)) {
    logSync(`evicting a stale channel on ${name} (${stale.state})`)
    void client.removeChannel(stale)
  }
  return client.channel(name, options)
}

/** Leaves a channel, unless it has been left already: leaving it twice would close a newer channel of the same name. */
export function leaveChannel(client: ChannelClient, channel: RealtimeChannel): void {
  if (client.getChannels().includes(channel)) void client.removeChannel(channel)
}

/** Passes each message to the handler of its event, as long as the channel is still the current one. */
export function listen(
  channel: RealtimeChannel,
  handlers: Record<string, (payload: UnknownRecord) => void>,
  isChannelInUse: () => boolean,
  who: string,
): void {
  for (const [event, handle] of Object.entries(handlers))
    channel.on('broadcast', { event }, ({ payload }) => {
      if (!isChannelInUse()) return
      try {
        handle(asRecord(payload) ?? {})
      } catch (error) {
        // Only log the error: if it isn't caught, it crashes the app on a phone.
        logSync(`${who} on${event.slice(0, 1).toUpperCase()}${event.slice(1)} threw: ${error}`)
      }
    })
}
