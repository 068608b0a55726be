/*
 * Tests what units cost in a list and how the player's default loadouts are saved, checked and
 * applied. A small edition is installed before each test, with one datasheet shared by the list's
 * own faction and an ally; some tests install it again halfway to change prices. Default loadouts
 * are not reset between tests, so later ones may find keys saved by earlier ones.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { storage } from '@/platform/storage'
import type { Datasheet, Enhancement } from '@/w40k/data/records'
import { installEdition } from '@/w40k/data/registry'
import { datasheet, group, model, unit } from '@/w40k/data/testing'
import type { Roster, RosterUnit } from '../records'
import { asItComes, defaultLoadoutFor, defaultTier, editionAndFactionOf, unitAsAdded } from './initialLoadout'
import { defaultDp, requisitionInfo, rosterPoints, unitPointsInRoster } from './points'
import {
  clearDefaultLoadout,
  defaultLoadouts,
  loadoutKey,
  readDefaultLoadouts,
  saveDefaultLoadout,
  savedLoadout,
} from './savedLoadouts'

/**
 * The larger size comes first, so tierIndex 1 means one model for 60 points. The raised pricing
 * has a single row, at index 0, so raisedPrice has to find it by its model count rather than by
 * tierIndex.
 */
const walkers = datasheet('walkers', {
  pricing: [
    { models: 2, points: 110 },
    { models: 1, points: 60 },
  ],
  alliedPricing: [{ models: 3, points: 200 }],
  wargear: [{ name: 'Lance', points: 5 }],
  composition: unit([model('Walker', [group('Gun', ['cannon', 'lance'])], { fill: true })]),
  requisition: {
    from: 3,
    pricing: [{ models: 1, points: 75 }],
    alliedPricing: [{ models: 3, points: 230 }],
  },
})

/**
 * Only faction "f" gets the detachment, whose name "D" must match the one in list() for an
 * Enhancement to be found.
 */
function install(enhancements: Enhancement[] = [], units: Datasheet[] = [walkers]): void {
  const faction = { edition: '10e' as const, hasDatasheets: true }
  installEdition({
    id: '10e',
    label: '',
    source: '',
    factions: [
      { ...faction, id: 'f', name: 'F', units, detachments: [{ name: 'D', enhancements }] },
      { ...faction, id: 'ally', name: 'Ally', units },
    ],
  })
}
beforeEach(() => install())

/**
 * The stored price of 1 differs from every datasheet price, so a total that wrongly used it would
 * stand out.
 */
const entry = (uid: string, more: Partial<RosterUnit> = {}): RosterUnit => ({
  uid,
  unitId: 'walkers',
  name: 'Walkers',
  tierIndex: 1,
  points: 1,
  ...more,
})
const list = (...units: RosterUnit[]): Roster => ({
  id: 'l',
  name: 'L',
  edition: '10e',
  factionId: 'f',
  factionName: 'F',
  detachmentNames: ['D'],
  dpLimit: 3,
  pointsLimit: 2000,
  units,
  createdAt: '',
  updatedAt: '',
})

test('from the third copy on, a datasheet costs more, and allied copies are counted separately', () => {
  const ally = entry('x', { alliedFactionId: 'ally', tierIndex: 0 })
  // Among the own copies, a, b and c are numbers 1, 2 and 3; the ally in between doesn't move them
  // up.
  const roster = list(entry('a'), ally, entry('b'), entry('c'))
  expect(roster.units.map((each) => unitPointsInRoster(roster, each))).toEqual([60, 200, 60, 75])
  expect(requisitionInfo(roster, roster.units[3]!)).toEqual({ copy: 3, surcharge: 15 })
  // Without the first unit, c is the second copy and falls back from 75 to 60.
  expect(rosterPoints({ ...roster, units: roster.units.slice(1) })).toBe(200 + 60 + 60)
})

test('the third allied copy has a price of its own', () => {
  const roster = list(...['a', 'b', 'c'].map((uid) => entry(uid, { alliedFactionId: 'ally', tierIndex: 0 })))
  expect(roster.units.map((each) => unitPointsInRoster(roster, each))).toEqual([200, 200, 230])
})

test('a new price applies to every list at once; an Enhancement that no longer exists keeps its old price', () => {
  install([{ name: 'Crown', points: 20 }])
  const roster = list(entry('a', { enhancementName: 'Crown', enhancementPoints: 15 }))
  // The Crown's current 20 is added to the 60 for the unit, not the stored 15. The stored price
  // returns in the last step, 60 + 15, when the Enhancement is gone.
  expect(rosterPoints(roster)).toBe(80)
  install([{ name: 'Crown', points: 25 }])
  // The roster object is the same as before, so the remembered sum must not survive the
  // installation of new data.
  expect(rosterPoints(roster)).toBe(85)
  install([])
  expect(rosterPoints(roster)).toBe(75)
})

test('wargear in the loadout costs its current points, not the stored ones, and an ally is priced at its own size', () => {
  const lances = (n: number) => ({ counts: { Walker: n }, weapons: { Walker: { lance: n } } })
  const wargear = [
    { name: 'LANCE', points: 50 },
    { name: 'Relic', points: 7 },
  ]
  const roster = list(
    entry('a', { comp: lances(1), wargear }),
    entry('b', { alliedFactionId: 'ally', tierIndex: 0, comp: lances(3) }),
  )
  // The stored "LANCE" for 50 is skipped because the loadout already prices that option at 5,
  // while the Relic adds its 7. The ally pays for three lances, 3 × 5.
  expect(roster.units.map((each) => unitPointsInRoster(roster, each))).toEqual([60 + 5 + 7, 200 + 15])
})

test('a unit without a datasheet costs its stored points', () => {
  const wargear = [{ name: 'Relic', points: 7 }]
  // With no datasheet, everything comes from the unit itself: 90 + 5 + 7.
  expect(rosterPoints(list(entry('a', { unitId: 'gone', points: 90, wargear, wargearPoints: 5 })))).toBe(102)
})

test('Detachment Points depend on the points limit', () => {
  // Each limit belongs to the smaller size: 500 still gives 1, and 501 gives 2.
  expect([500, 501, 1000, 1001, 2000].map(defaultDp)).toEqual([1, 2, 2, 3, 3])
})

test('a unit is added to a list at its cheapest size, or at the first of several that cost the same', () => {
  expect(defaultTier(walkers)).toEqual({ index: 1, points: 60 })
  const equal = [5, 10].map((models) => ({ models, points: 90 }))
  expect(defaultTier(datasheet('s', { pricing: equal })).index).toBe(0)
  expect(asItComes(datasheet('s', { points: 40 }))).toMatchObject({ points: 40, total: 40 })
})

// ---- The player's own defaults ----

const at = editionAndFactionOf(list())
const key = loadoutKey({ edition: '10e', factionId: 'f', unitId: 'walkers', allied: false })
const pair = { counts: { Walker: 2 }, weapons: { Walker: { lance: 2 } } }

test('new copies of a datasheet get the player’s default loadout while it fits', () => {
  saveDefaultLoadout(key, 0, pair)
  // The default replaces the cheapest size with tier 0, and its two lances at 5 points make up the
  // 10 wargearPoints.
  expect(unitAsAdded(walkers, undefined, at)).toEqual({
    unitId: 'walkers',
    name: 'walkers',
    tierIndex: 0,
    points: 110,
    comp: pair,
    wargearPoints: 10,
  })
  // An allied copy has a key of its own, so the default saved for the faction's own copies isn't
  // used.
  expect(asItComes(walkers, true, editionAndFactionOf(list(), 'ally')).saved).toBeUndefined()
  expect(asItComes({ ...walkers, id: 'renamed', legacyIds: ['walkers'] }, false, at).saved).toBe('used')
  const state = (more: Partial<RosterUnit>) => defaultLoadoutFor(list(), entry('a', more)).state
  expect([
    state({ tierIndex: 0, comp: pair }),
    state({ tierIndex: 0 }),
    state({ alliedFactionId: 'ally' }),
  ]).toEqual(['same', 'other', 'none'])

  // No option is called "gone", so the default no longer fits and the unit comes at its cheapest
  // size, index 1.
  saveDefaultLoadout(key, 0, { ...pair, weapons: { Walker: { gone: 2 } } })
  expect(asItComes(walkers, false, at)).toMatchObject({ index: 1, saved: 'stale' })
  expect(state({})).toBe('stale')
})

test('a damaged default loadout in the storage doesn’t affect the others', () => {
  const good = { tierIndex: 1, at: 'now' }
  const stored = {
    good,
    undated: { tierIndex: 1 },
    below: { ...good, tierIndex: -1 },
    none: null,
    torn: { ...good, comp: {} },
  }
  // Entries are judged one by one: a missing date, a negative tier, null or a comp without its
  // maps removes that entry alone.
  expect(readDefaultLoadouts(JSON.stringify(stored))).toEqual({ good })
})

const KEY = 'quorvel.prefs.defaultLoadouts'

test('saving a default loadout keeps those that a sync has added since the start, and waits until the storage can be read', async () => {
  const stored = async () => Object.keys(JSON.parse((await storage.get(KEY)) ?? '{}'))
  await storage.set(KEY, JSON.stringify({ synced: { tierIndex: 0, at: 'now' } }))

  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Only the first read fails; later calls reach the real storage again.
  const broken = vi.spyOn(storage, 'getMany').mockRejectedValueOnce(new Error('locked'))
  saveDefaultLoadout('first', 0)
  // Without this wait, the next check could pass simply because the read hadn't been tried yet.
  await vi.waitFor(() => expect(broken).toHaveBeenCalled())
  expect(await stored()).toEqual(['synced'])

  saveDefaultLoadout('second', 0)
  // The second save must also write "first", which was held back. Other keys are allowed, since
  // earlier tests may have left some.
  await vi.waitFor(async () =>
    expect(await stored()).toEqual(expect.arrayContaining(['synced', 'first', 'second'])),
  )
  expect(savedLoadout('synced')).toBeDefined()

  const before = defaultLoadouts.get()
  clearDefaultLoadout('never saved')
  // Clearing an unknown key must keep the very same object, not an equal copy.
  expect(defaultLoadouts.get()).toBe(before)
})
