/*
 * Runs live syncs as phones that share one set of channels, and checks the flags and events that
 * each ends up with. `join` gives a phone its own client, puts it in room `R` and records the
 * names of the events delivered to it. The module mocks collect the foreground and network-loss
 * callbacks, so that a test can fire them itself. Time is faked, so nothing arrives or expires
 * until a test calls `wait`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { resetPresenceGuard } from '@/battle/presenceGuard'
import { createChannels } from '@/battle/testing/channels'
import { battle } from '../testing'
import { createLiveSync, type LiveSyncEvents } from './liveSync'
import type { RoomTeam } from './messages'
import { liveSnapshot } from './snapshot'

/**
 * Vitest moves `vi.mock` above the imports, so a set that its factory uses has to be hoisted too.
 */
const returns = vi.hoisted(() => new Set<() => void>())
vi.mock('@/sync/times', () => ({
  onForeground: (back: () => void) => {
    returns.add(back)
    return () => returns.delete(back)
  },
}))

const losses = vi.hoisted(() => new Set<() => void>())
vi.mock('@/platform/network', () => ({
  // Never calls back, so a test that recovers from a network loss does so without this signal.
  onNetworkReturn: () => () => {},
  onNetworkLoss: (lost: () => void) => {
    losses.add(lost)
    return () => losses.delete(lost)
  },
}))

const ends: (() => void)[] = []
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => {
  // `splice(0)` empties the list as it is read, so no sync is ended again after the next test.
  // This runs while the timers are still fake.
  for (const end of ends.splice(0)) end()
  resetPresenceGuard()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const wait = (ms = 10) => vi.advanceTimersByTimeAsync(ms)

function join(channels: ReturnType<typeof createChannels>, team?: RoomTeam) {
  const heard: string[] = []
  // Answers to every event name with a function that notes the name and drops the arguments.
  const events = new Proxy({} as LiveSyncEvents, { get: (_, name) => () => heard.push(String(name)) })
  const client = channels.client()
  const sync = createLiveSync(client, events)
  ends.push(() => sync.follow(undefined))
  sync.follow('R', team)
  return { ...sync, client, heard, flags: () => sync.data.getState() }
}

const state = liveSnapshot(battle())

test('a partner’s phone isn’t taken for the opponent’s', async () => {
  const channels = createChannels()
  const [mine, partner] = [join(channels, 'host'), join(channels, 'host')]
  await wait()
  partner.push(state)
  partner.part('end', ['end'], state)
  await wait()
  // `onStateRequest` is left out because a request for the state is passed on whichever side sent
  // it.
  expect([mine.flags().connected, mine.heard.filter((name) => name !== 'onStateRequest')]).toEqual([
    false,
    [],
  ])
  const theirs = join(channels, 'away')
  await wait()
  // As `partings` includes a concession, the `end` message is handled as `concede`: first its last
  // state is delivered, then `onConcede`, and no `onEnd`.
  theirs.part('end', ['concede', 'end'], state)
  await wait()
  expect([mine.flags().connected, mine.heard.slice(-2)]).toEqual([true, ['onState', 'onConcede']])
})

test('a phone that falls silent counts as disconnected, and after a minute the other one may move on alone', async () => {
  const channels = createChannels()
  const [mine, theirs] = [join(channels), join(channels)]
  await wait(30_000)
  expect(mine.flags()).toMatchObject({ connected: true, channelUp: true, relinking: false, handBack: false })
  theirs.follow(undefined)
  await wait(29_000)
  expect(mine.flags().connected).toBe(true)
  // 45 seconds of silence by now, so the limit lies between 29 and 45.
  await wait(16_000)
  expect(mine.flags()).toMatchObject({ connected: false, handBack: false })
  await wait(60_000)
  expect(mine.flags()).toMatchObject({ channelUp: true, handBack: true })
  theirs.follow('R')
  await wait()
  expect(mine.flags()).toMatchObject({ connected: true, handBack: false })
})

test('a failed channel is reopened with growing delays, and at once when the app returns to the foreground', async () => {
  const channels = createChannels()
  const mine = join(channels)
  await wait()
  const opened = vi.spyOn(mine.client, 'channel')
  channels.connect(mine.client, false)
  const waits: number[] = []
  for (let at = 0, last = 0; at < 40_000; at += 500) {
    const before = opened.mock.calls.length
    await wait(500)
    if (opened.mock.calls.length === before) continue
    // Time since the previous opening, or since the failure for the first, in steps of 500 ms.
    waits.push(at + 500 - last)
    last = at + 500
  }
  // In units of 2.5 seconds: a wait of 3000 ms gives 1, one of 10,500 ms gives 4. The fourth
  // equals the third, so the delay stops growing.
  expect(waits.slice(0, 4).map((ms) => Math.floor(ms / 2500))).toEqual([1, 2, 4, 4])
  expect(mine.flags()).toMatchObject({ channelUp: false, relinking: true, failing: true })
  channels.connect(mine.client, true)
  for (const back of returns) back()
  await wait()
  expect(mine.flags()).toMatchObject({ channelUp: true, relinking: false, failing: false })
})

test('a channel that dies silently is reopened', async () => {
  const channels = createChannels()
  // The second phone stays unnamed, but without it `connected` could not become true.
  const [mine] = [join(channels), join(channels)]
  await wait()
  channels.drop(mine.client)
  await wait(60_000)
  expect(mine.flags().connected).toBe(false)
  await wait(30_000)
  expect(mine.flags().connected).toBe(true)
})

test('a phone that loses its network says so at once, instead of showing the other one as away', async () => {
  const channels = createChannels()
  const [mine] = [join(channels), join(channels)]
  expect(mine.flags()).toMatchObject({ channelUp: false, relinking: true })
  await wait()
  expect(mine.flags()).toMatchObject({ connected: true, relinking: false })
  for (const lost of losses) lost()
  // Checked without a `wait`, so the flags must change within the callback itself.
  expect(mine.flags()).toMatchObject({ connected: false, channelUp: false, relinking: true })
  await wait(3000)
  expect(mine.flags()).toMatchObject({ connected: true, channelUp: true, relinking: false })
})

test('another phone counts as connected if the channel lists it as present, even without a message from it', async () => {
  const channels = createChannels()
  const mine = join(channels)
  await wait()
  // `old` states neither team nor battle and still counts as an opponent; `watcher` is ruled out
  // by its role.
  channels.present = { old: [{ role: 'tracker' }], watcher: [{ role: 'watch' }] }
  channels.shout('sync', {})
  await wait()
  expect([mine.flags().connected, channels.present.tracked]).toMatchObject([true, [{ role: 'tracker' }]])
})
