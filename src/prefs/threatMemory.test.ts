import { beforeEach, expect, test, vi } from 'vitest'
import {
  installThreatMemoryWriter,
  readThreatMemory,
  rememberThreatState,
  subscribeThreatMemory,
  type ThreatSide,
  threatMemorySnapshot,
  toggleFavouriteTarget,
  wholeSide,
} from './threatMemory'

const side = (unitId: string, more: Partial<ThreatSide> = {}): ThreatSide => ({
  source: 'build',
  factionId: 'orks',
  unitId,
  activeStrats: [],
  ...more,
})
const labels = () => threatMemorySnapshot().favourites.map(({ label }) => label)
const write = vi.fn()

beforeEach(() => {
  installThreatMemoryWriter(write)
  readThreatMemory(null)
  write.mockClear()
})

test('five favourites fit, and one makes room by leaving', () => {
  for (const id of ['a', 'b', 'c', 'd', 'e', 'f']) toggleFavouriteTarget(side(id), id)
  expect(labels()).toEqual(['a', 'b', 'c', 'd', 'e'])
  expect(write).toHaveBeenCalledTimes(5)
  toggleFavouriteTarget(side('b'), 'b')
  expect(labels()).toEqual(['a', 'c', 'd', 'e'])
  expect(JSON.parse(write.mock.lastCall![0]).favourites).toHaveLength(4)
})

test.each<[string, Partial<ThreatSide>, Partial<ThreatSide>, number]>([
  [
    'toggles and the order of detachments',
    { detachmentNames: ['x', 'y'], activeStrats: [1] },
    { detachmentNames: ['y', 'x'] },
    0,
  ],
  ['the first size and no size', { tierIndex: 0 }, {}, 2],
  ['the unit missing', { unitId: undefined }, { source: 'roster', rosterId: 'r', unitUid: undefined }, 0],
])('two sides that differ in %s', (_, first, second, count) => {
  toggleFavouriteTarget(side('a', first), 'first')
  toggleFavouriteTarget(side('a', second), 'second')
  expect(labels()).toHaveLength(count)
})

test('stored text keeps what is valid in it', () => {
  const favourite = (size: unknown) => ({ ui: side('a'), label: 'a', size })
  const favourites = [
    null,
    { ui: {}, label: 'x' },
    favourite(0),
    favourite(10),
    ...Array(5).fill(favourite('3')),
  ]
  const last = { attacker: side('a'), defender: side('b'), phase: 'melee', situation: {} }
  readThreatMemory(JSON.stringify({ favourites, last }))
  expect(threatMemorySnapshot().last).toBeUndefined()
  expect(threatMemorySnapshot().favourites.map(({ size, at }) => [size, at])).toEqual([
    [undefined, ''],
    [10, ''],
    [undefined, ''],
    [undefined, ''],
    [undefined, ''],
  ])
  readThreatMemory(JSON.stringify({ last: { ...last, phase: 'fight' } }))
  expect(threatMemorySnapshot().last).toMatchObject({ phase: 'fight', others: [], attackerAt: 0 })
  readThreatMemory('not json')
  expect(threatMemorySnapshot()).toEqual({ favourites: [] })
})

test('the screen’s own state is kept without telling the screen', () => {
  const told = vi.fn()
  const stop = subscribeThreatMemory(told)
  rememberThreatState({
    attacker: side('a'),
    defender: side('b'),
    phase: 'fight',
    situation: {},
    others: [],
    attackerAt: 0,
  })
  expect([told.mock.calls.length, write.mock.calls.length]).toEqual([0, 1])
  stop()
})

test('a favourite leaves nothing of the unit that stood there', () => {
  const before = { source: 'roster', rosterId: 'r', unitUid: 'u', activeStrats: [] }
  expect({ ...before, ...wholeSide(side('a')) }).toEqual(side('a'))
})
