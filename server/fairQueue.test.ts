import type { ServerResponse } from 'node:http'
import { expect, onTestFinished, test, vi } from 'vitest'
import { FairQueue } from './fairQueue.ts'

const responseTo = (remoteAddress: string) =>
  ({ closed: false, req: { socket: { remoteAddress }, headers: {} } }) as unknown as ServerResponse

/** Simulates requests: each comes from an address, and takes the database a given time in ms. */
function crowd() {
  const turns = new FairQueue()
  const order: string[] = []
  let clock = 0
  vi.spyOn(performance, 'now').mockImplementation(() => clock)
  onTestFinished(() => void vi.restoreAllMocks())
  const ask = (remoteAddress: string, ms: number, meanwhile = () => {}) => {
    return turns.take(responseTo(remoteAddress), async () => {
      order.push(remoteAddress)
      clock += ms
      meanwhile()
    })
  }
  return { order, ask }
}

test('an address that has used much of the database’s time waits behind one that has used little', async () => {
  const { order, ask } = crowd()
  const club: Promise<void>[] = []
  const comes = () => club.push(...Array.from({ length: 5 }, () => ask('club', 1)))
  await Promise.all([undefined, comes, undefined, undefined].map((also) => ask('stranger', 50, also)))
  await Promise.all(club)
  expect(order).toEqual(['stranger', 'stranger', ...Array(5).fill('club'), 'stranger', 'stranger'])
})

test('a phone with one slow answer is not shut out while many others send requests', async () => {
  const { order, ask } = crowd()
  const asks = async (address: string, times: number[]) => {
    for (const ms of times) await ask(address, ms)
  }
  const others = Array.from({ length: 100 }, (_, n) => asks(`phone ${n}`, Array(30).fill(1)))
  await Promise.all([asks('unlucky', [50, 1]), ...others])
  expect(order.lastIndexOf('unlucky')).toBeLessThan(1000)
})

test('a database that serves two requests at once never takes both from the same address', async () => {
  const turns = new FairQueue(2)
  const begun: string[] = []
  const ends: (() => void)[] = []
  const answers = ['club', 'club', 'club', 'Ann', 'Bob'].map((address) =>
    turns.take(responseTo(address), () => {
      begun.push(address)
      return new Promise<void>((end) => ends.push(end))
    }),
  )
  const end = async (turn: number) => {
    ends[turn]!()
    // The next request begins in a later round of the event loop.
    for (let round = 0; round < 3; round++) await new Promise(setImmediate)
    return begun.join(' ')
  }
  expect(begun).toEqual(['club', 'Ann'])
  expect(await end(0)).toBe('club Ann Bob')
  expect(await end(1)).toBe('club Ann Bob club')
  expect(await end(2)).toBe('club Ann Bob club')
  expect(await end(3)).toBe('club Ann Bob club club')
  await end(4)
  await Promise.all(answers)
})
