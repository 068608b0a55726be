import type { ServerResponse } from 'node:http'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { Turns } from './turns.ts'

function crowd() {
  const turns = new Turns()
  const order: string[] = []
  const ask = (remoteAddress: string, work: () => unknown) => {
    const response = { closed: false, req: { socket: { remoteAddress }, headers: {} } }
    return turns.take(response as unknown as ServerResponse, async () => {
      order.push(remoteAddress)
      await work()
    })
  }
  return { order, ask }
}

test('who has had much of the database’s time waits behind who has had little', async () => {
  const { order, ask } = crowd()
  const asked = Array.from({ length: 4 }, () => ask('stranger', () => pause(50)))
  await pause(70)
  await Promise.all([...asked, ...Array.from({ length: 5 }, () => ask('club', () => pause(1)))])
  expect(order).toEqual(['stranger', 'stranger', ...Array(5).fill('club'), 'stranger', 'stranger'])
})

test('a phone that had one slow answer isn’t shut out while many others ask', async () => {
  const { order, ask } = crowd()
  let clock = 0
  vi.spyOn(performance, 'now').mockImplementation(() => clock)
  const asks = async (address: string, times: number[]) => {
    for (const ms of times) await ask(address, () => (clock += ms))
  }
  const others = Array.from({ length: 100 }, (_, n) => asks(`phone ${n}`, Array(30).fill(1)))
  await Promise.all([asks('unlucky', [50, 1]), ...others])
  vi.restoreAllMocks()
  expect(order.lastIndexOf('unlucky')).toBeLessThan(1000)
})
