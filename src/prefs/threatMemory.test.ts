/*
 * Checks how favourite targets are toggled, capped and told apart, and how the simulator's stored
 * state survives damage. The toggling tests go through the shared `threatMemory`, while the
 * parsing test calls `readThreatMemory` directly on text. `side` builds a complete setup, so each
 * case spells out only the fields that matter to it.
 */
import { beforeEach, expect, test } from 'vitest'
import {
  readThreatMemory,
  rememberThreatState,
  type SideSetup,
  threatMemory,
  toggleFavouriteTarget,
  wholeSide,
} from './threatMemory'

const side = (unitId: string, more: Partial<SideSetup> = {}): SideSetup => ({
  source: 'build',
  factionId: 'orks',
  unitId,
  activeStrats: [],
  disabledWeapons: [],
  enabledWeapons: [],
  customFx: [],
  showLoadout: false,
  ...more,
})
const labels = () => threatMemory.get().favourites.map(({ label }) => label)

// The favourites outlive a test, so a leftover one would be removed by the next toggle instead of
// added.
beforeEach(() => threatMemory.set({ favourites: [] }))

test('the first five favourite targets are kept, and toggling one again removes it', () => {
  for (const id of ['a', 'b', 'c', 'd', 'e', 'f']) toggleFavouriteTarget(side(id), id)
  // The sixth, "f", is dropped because the list is full; it doesn't move up when "b" leaves.
  expect(labels()).toEqual(['a', 'b', 'c', 'd', 'e'])
  toggleFavouriteTarget(side('b'), 'b')
  expect(labels()).toEqual(['a', 'c', 'd', 'e'])
})

// A count of 0 means that the second toggle removed the first favourite, or that neither side had
// a unit to store. Size 0 must stay distinct from no size, hence 2.
test.each<[string, Partial<SideSetup>, Partial<SideSetup>, number]>([
  [
    'toggles and the order of detachments',
    { detachmentNames: ['x', 'y'], activeStrats: ['Stealth'] },
    { detachmentNames: ['y', 'x'] },
    0,
  ],
  ['the first size and no size', { tierIndex: 0 }, {}, 2],
  [
    'their source, but have no unit,',
    { unitId: undefined },
    { source: 'roster', rosterId: 'r', unitUid: undefined },
    0,
  ],
])(
  'toggling two sides that differ in %s makes both favourites only if their targets differ',
  (_, first, second, count) => {
    toggleFavouriteTarget(side('a', first), 'first')
    toggleFavouriteTarget(side('a', second), 'second')
    expect(labels()).toHaveLength(count)
  },
)

test('if the threat screen’s stored data is damaged, its valid parts are kept', () => {
  const favourite = (size: unknown) => ({ ui: side('a'), label: 'a', size })
  const favourites = [
    null,
    { ui: {}, label: 'x' },
    favourite(0),
    favourite(10),
    ...Array(5).fill(favourite('3')),
  ]
  // A side as an earlier version stored it, without `disabledWeapons`.
  const { disabledWeapons, ...earlier } = side('a', { factionId: 'constructor' })
  const last = {
    attacker: earlier,
    defender: side('b', { comp: 5 as never }),
    phase: 'melee',
    situation: { charged: true, wind: true },
    others: [5, { ui: side('c') }],
  }
  // Seven of the nine entries are readable, and the cap keeps five. A size of 0 or "3" is dropped
  // without losing its favourite.
  const read = readThreatMemory(JSON.stringify({ favourites, last }))
  // An unknown phase discards the whole state, whereas the damaged fields below are dropped one by
  // one.
  expect(read.last).toBeUndefined()
  expect(read.favourites.map(({ size, at }) => [size, at])).toEqual([
    [undefined, ''],
    [10, ''],
    [undefined, ''],
    [undefined, ''],
    [undefined, ''],
  ])
  expect(readThreatMemory(JSON.stringify({ last: { ...last, phase: 'fight' } })).last).toMatchObject({
    attacker: { factionId: 'constructor', disabledWeapons: [] },
    phase: 'fight',
    situation: { charged: true },
    others: [{ ui: side('c'), situation: {} }],
    attackerAt: 0,
  })
  expect(readThreatMemory('not json')).toEqual({ favourites: [] })
})

test('saving the state of the threat screen doesn’t replace the array of favourite targets', () => {
  const { favourites } = threatMemory.get()
  rememberThreatState({
    attacker: side('a'),
    defender: side('b'),
    phase: 'fight',
    situation: {},
    others: [],
    attackerAt: 0,
  })
  expect(threatMemory.get().last?.phase).toBe('fight')
  // `toBe` compares identity, so an equal copy would fail.
  expect(threatMemory.get().favourites).toBe(favourites)
})

test('choosing a favourite target replaces all data of the previously chosen unit', () => {
  const before = { source: 'roster', rosterId: 'r', unitUid: 'u', activeStrats: [] }
  // `toEqual` ignores undefined fields, so the cleared `rosterId` and `unitUid` count as absent.
  expect({ ...before, ...wholeSide(side('a')) }).toEqual(side('a'))
})
