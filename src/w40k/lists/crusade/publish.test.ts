import { expect, test, vi } from 'vitest'
import { crusadeForce, list } from '../testing'
import { publishForceSnapshot } from './publish'

const service = vi.hoisted(() => ({
  available: true,
  sent: [] as [string, number][],
  entries: [
    { id: 'a', crusade: { rosterId: 'mine', battles: 2 } },
    { id: 'b', crusade: { rosterId: 'another', battles: 1 } },
    { id: 'c', crusade: { rosterId: 'mine', battles: 1 } },
  ],
}))
vi.mock('@/events/service/reads', () => ({
  campaignsAvailable: async () => service.available,
  listMyCrusadeEntries: async () => ({ data: service.entries, error: null }),
}))
vi.mock('@/events/service/entries', () => ({
  updatePlayer: async (id: string, { crusade }: { crusade: { rp: number } }) => {
    // Makes the first update slower than the second.
    if (crusade.rp === 1) await new Promise((done) => setTimeout(done, 5))
    service.sent.push([id, crusade.rp])
    return { data: true, error: null }
  },
}))

const force = (rp: number) => list([], { id: 'mine', crusade: crusadeForce({ rp, battles: 1 }) })

test('each event that shows the force ends up with its newest state; entries of other forces stay as they are', async () => {
  const counts = await Promise.all([
    publishForceSnapshot('me', force(1)),
    publishForceSnapshot('me', force(2)),
  ])
  expect(counts).toEqual([2, 2])
  expect(service.sent).toEqual([
    ['a', 1],
    ['c', 1],
    ['a', 2],
    ['c', 2],
  ])
  service.available = false
  expect(await publishForceSnapshot('me', force(3))).toBe(0)
  expect(await publishForceSnapshot(undefined, force(3))).toBe(0)
})

test('a corrected battle result isn’t sent to an event that already shows a later battle of the force', async () => {
  Object.assign(service, { available: true, sent: [] })
  expect(await publishForceSnapshot('me', force(4), true)).toBe(1)
  expect(service.sent).toEqual([['c', 4]])
})
