import type { RealtimeChannel } from '@supabase/supabase-js'
import type { Channels } from '@/battle/channel'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import type { Roster } from '@/w40k/lists/records'
import { createBattleEngine } from '../engine/engine'
import type { BattleSession } from '../records'
import { createBattleStore } from '../store/battleStore'
import { createBattleLink } from './battleLink'
import { createLastWord } from './lastWord'

/** Two phones at one table, and the channel between them. For tests that run on false time. */

type Handler = (message: { payload: unknown }) => void

interface Member {
  topic: string
  state: string
  handlers: Map<string, Handler>
  tell?: (status: string) => void
  client: object
}

/** Passes each message on so many times, each after its own delay. */
export type Weather = () => readonly number[]

export const SOUND: Weather = () => [1]

/** What phones see of the hosted service. */
export function createChannels() {
  const members = new Set<Member>()
  const hub = {
    weather: SOUND,
    /** Clients that have no connection. */
    offline: new Set<object>(),
    sent: [] as { event: string; payload: unknown }[],
    /** What the channel's presence shows. */
    present: {} as Record<string, object[]>,
    client(): Channels {
      const client = {
        getChannels: () => [...members].filter((member) => member.client === client),
        removeChannel: async (member: Member) => {
          members.delete(member)
          member.state = 'closed'
          member.tell?.('CLOSED')
          return 'ok'
        },
        channel: (name: string) => {
          const member = memberOf(`realtime:${name}`, client)
          members.add(member)
          return member
        },
      }
      return client as unknown as Channels
    },
    /** Breaks the connection of a phone, or gives it back. */
    connect(client: object, online: boolean): void {
      if (online) hub.offline.delete(client)
      else hub.offline.add(client)
      for (const member of members)
        if (member.client === client && !online) {
          member.state = 'errored'
          member.tell?.('CHANNEL_ERROR')
        }
    },
    /** The phone is gone, and nobody is told. */
    drop(client: object): void {
      for (const member of members)
        if (member.client === client) {
          members.delete(member)
          member.state = 'closed'
        }
    },
    /** A message from somebody who is no phone of the table. */
    shout(event: string, payload: unknown): void {
      pass(undefined, event, payload)
    },
  }

  function pass(from: Member | undefined, event: string, payload: unknown): void {
    const text = JSON.stringify(payload)
    for (const member of members) {
      if (member === from || (from && member.topic !== from.topic)) continue
      for (const delay of hub.weather())
        setTimeout(() => {
          if (members.has(member) && member.state === 'joined')
            member.handlers.get(event)?.({ payload: JSON.parse(text) })
        }, delay)
    }
  }

  function memberOf(topic: string, client: object): Member & Partial<RealtimeChannel> {
    const member = {
      topic,
      state: 'closed',
      handlers: new Map<string, Handler>(),
      client,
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

/** Hands the time on to whatever waits. */
export type Wait = (ms: number) => Promise<unknown>

export async function createPhone(
  channels: ReturnType<typeof createChannels>,
  lists: readonly Roster[],
  wait: Wait,
) {
  const storage = createMemoryStore()
  const notices: string[] = []

  function start() {
    const client = channels.client()
    const store = createBattleStore(storage)
    store.follow('anon', null)
    const engine = createBattleEngine(store)
    const link = createBattleLink(store, engine, client)
    const lastWord = createLastWord(store, client)
    engine.surround({
      getRoster: (id) => lists.find((list) => list.id === id),
      notify: (title, message) => void notices.push(`${title}: ${message}`),
    })
    const stop = () => {
      link.stop()
      lastWord.stop()
      engine.stop()
      store.stop()
    }
    return { client, store, engine, stop }
  }
  let running = start()
  await wait(10)

  return {
    storage,
    notices,
    get store() {
      return running.store
    },
    get client() {
      return running.client
    },
    get now() {
      return running.engine.data.getState()
    },
    get session(): BattleSession {
      return running.store.data.getState().session!
    },
    online: (online: boolean) => channels.connect(running.client, online),
    stop: () => running.stop(),
    async restart() {
      await running.store.saved()
      running.stop()
      running = start()
      await wait(10)
    },
  }
}
