import type { ServerResponse } from 'node:http'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { Turns } from './turns.ts'

test('who has had much of the database’s time waits behind who has had little', async () => {
  const turns = new Turns()
  const order: string[] = []
  const ask = (remoteAddress: string, ms: number) => {
    const response = { closed: false, req: { socket: { remoteAddress }, headers: {} } }
    return turns.take(response as unknown as ServerResponse, async () => {
      order.push(remoteAddress)
      await pause(ms)
    })
  }
  const asked = Array.from({ length: 4 }, () => ask('stranger', 50))
  await pause(70)
  await Promise.all([...asked, ...Array.from({ length: 5 }, () => ask('club', 1))])
  expect(order).toEqual(['stranger', 'stranger', ...Array(5).fill('club'), 'stranger', 'stranger'])
})
