import type { RealtimeChannel } from '@supabase/supabase-js'
import type { RandomSource } from '@/platform/testing/courses'
import type { ChannelClient } from '../channel'

// Stands in for the channels between phones, in tests with fake timers.

type Handler = (message: { payload: unknown }) => void

interface Member {
  topic: string
  state: string
  handlers: Map<string, Handler>
  tell?: (status: string) => void
  client: object
  clock: Clock
}

/** How many milliseconds a device's clock is ahead. */
interface Clock {
  ahead: number
}

/** When a message arrives, in milliseconds: `[]` if it is lost, `[1, 30]` if it arrives twice. */
export type DeliveryDelays = () => readonly number[]

export const RELIABLE_DELIVERY: DeliveryDelays = () => [1]

/** Messages get lost, arrive late or arrive twice. */
export const unreliableDelivery =
  (chance: RandomSource): DeliveryDelays =>
  () =>
    chance.oneOf([[], [1], [1], [1, 30], [400], [3000]])

const TIMES = /\d{4}-\d\d-\d\dT[\d:.]+Z/g

/**
 * Simulates a receiver whose clock is behind by so many milliseconds. A test has one clock for all, so the times in the
 * message become later instead.
 */
export const withShiftedTimes = (told: string, behind: number): string =>
  behind ? told.replace(TIMES, (time) => new Date(Date.parse(time) + behind).toISOString()) : told

/** Simulates the hosted service's channels. */
export function createChannels() {
  const members = new Set<Member>()
  const arriving = new Map<number, (() => void)[]>()
  const hub = {
    weather: RELIABLE_DELIVERY,
    /** Clients that have no connection. */
    offline: new Set<object>(),
    sent: [] as { event: string; payload: unknown }[],
    /** What `presenceState` returns: the phones in the channel, by id. */
    present: {} as Record<string, object[]>,
    client(clock: Clock = { ahead: 0 }): ChannelClient {
      const client = {
        getChannels: () => [...members].filter((member) => member.client === client),
        removeChannel: async (member: Member) => {
          // Like the real client: leaving a channel twice also removes a newer channel of the same name, without
          // notice.
          const left = members.has(member) ? [member] : client.getChannels()
          for (const other of left) if (other.topic === member.topic) members.delete(other)
          member.state = 'closed'
          member.tell?.('CLOSED')
          return 'ok'
        },
        channel: (name: string) => {
          const member = memberOf(`realtime:${name}`, client, clock)
          members.add(member)
          return member
        },
      }
      return client as unknown as ChannelClient
    },
    /** Disconnects a phone, or reconnects it. */
    connect(client: object, online: boolean): void {
      if (online) hub.offline.delete(client)
      else hub.offline.add(client)
      for (const member of members)
        if (member.client === client && !online) {
          member.state = 'errored'
          member.tell?.('CHANNEL_ERROR')
        }
    },
    /** Removes a phone without notice. */
    drop(client: object): void {
      for (const member of members)
        if (member.client === client) {
          members.delete(member)
          member.state = 'closed'
        }
    },
    /** Sends a message from somebody outside the battle. */
    shout(event: string, payload: unknown): void {
      pass(undefined, event, payload)
    },
  }

  function pass(from: Member | undefined, event: string, payload: unknown): void {
    const text = JSON.stringify(payload)
    for (const member of members) {
      if (member === from || (from && member.topic !== from.topic)) continue
      const heard = withShiftedTimes(text, (from?.clock.ahead ?? 0) - member.clock.ahead)
      for (const delay of hub.weather())
        deliver(delay, () => {
          if (members.has(member) && member.state === 'joined')
            member.handlers.get(event)?.({ payload: JSON.parse(heard) })
        })
    }
  }

  /**
   * Messages that arrive at the same moment share a timer and are delivered one by one: a timer for each would take
   * most of a test's time.
   */
  function deliver(delay: number, message: () => void): void {
    const at = Date.now() + delay
    const others = arriving.get(at)
    if (others) {
      others.push(message)
      return
    }
    const messages = [message]
    arriving.set(at, messages)
    setTimeout(async () => {
      arriving.delete(at)
      for (const next of messages) {
        next()
        await undefined
      }
    }, delay)
  }

  function memberOf(topic: string, client: object, clock: Clock): Member & Partial<RealtimeChannel> {
    const member = {
      topic,
      state: 'closed',
      handlers: new Map<string, Handler>(),
      client,
      clock,
      on(_: string, { event }: { event: string }, handler: Handler) {
        member.handlers.set(event, handler)
        return member
      },
      subscribe(tell: (status: string) => void) {
        Object.assign(member, { tell, state: 'joining' })
        setTimeout(() => {
          if (!members.has(member)) return
          const isUp = !hub.offline.has(client)
          member.state = isUp ? 'joined' : 'errored'
          tell(isUp ? 'SUBSCRIBED' : 'CHANNEL_ERROR')
        }, 1)
        return member
      },
      async send({ event, payload }: { event: string; payload: unknown }) {
        hub.sent.push({ event, payload })
        pass(member, event, payload)
        return 'ok'
      },
      async track(entry: object) {
        hub.present = { ...hub.present, tracked: [entry] }
        return 'ok'
      },
      presenceState: () => hub.present,
    } as unknown as Member & Partial<RealtimeChannel>
    return member
  }
  return hub
}
