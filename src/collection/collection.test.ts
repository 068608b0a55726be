/*
 * Checks the pure functions of the collection: edits, parsing, merging, shelves, makeups and the
 * pool of owned models. Each takes plain data and returns a new value, so no store or device is
 * needed. Edits get their time as an argument, which lets the tests decide which change is newer.
 * An edit that changes nothing has to return the very same object.
 */
import { expect, test } from 'vitest'
import { fixedCopySize, unitBreakdown } from './counting'
import {
  clampHobby,
  cleanLabel,
  fulfilWish,
  removeEntry,
  setAlsoAs,
  setHobby,
  setLabel,
  setMakeup,
  setModels,
  setUnitsOfSize,
  setWant,
} from './edits'
import { entryMakeup, fieldByMakeup, makeupBox, readBareCount } from './makeup'
import { emptyTally, groupCollectionByShelf, hobbyTotals, ownedAs, ownedModels } from './queries'
import type { Collection, CollectionEntry } from './records'
import { mergeCollections, parseCollection, upgradedCollection } from './savedCollection'
import { shelfPool } from './shelfPool'
import { moveEntry, newShelf, removeShelf, renameShelf, shelvesOf } from './shelves'
import { collectionOf, owned, TEST_TIME } from './testing'

const LATER = '2026-01-02T00:00:00.000Z'
const boyz = { factionId: 'orks', unitId: 'boyz', name: 'boyz' }
/**
 * Stands for a datasheet whose id has changed. Edits have to find the stored entry by the former
 * id.
 */
const renamed = { ...boyz, unitId: 'boyz-mob', formerIds: ['boyz'] }
const rich = owned('boyz', 10, {
  hobby: { painted: 3, built: 5 },
  want: 2,
  alsoAs: ['nobz'],
  label: 'Red Ones',
  units: { 10: 1 },
})
/**
 * The progress as it was before a cut, with the time of the cut. It's what a later correction
 * restores from.
 */
const cut = { ...rich.hobby, cutAt: LATER }

type Case = [what: string, before: CollectionEntry[], (now: Collection) => Collection, object | 'nothing']

// The painted models are kept first when the count drops: of 3 painted and 5 built, 4 models leave
// 3 painted and 1 built. The sizes of units are read from the count in the same way: 30 models are
// a 20 and a 10, so removing the 20 leaves 10, while 12 models are a 10 and 2 loose ones, and
// adding a 5 makes 17.
test.each<Case>([
  [
    'fewer models keep the painted ones',
    [rich],
    (now) => setModels(now, boyz, 4, LATER),
    { models: 4, hobby: { painted: 3, built: 1 }, hobbyBefore: cut, units: undefined },
  ],
  [
    'a removed unit keeps its wish, name and other uses',
    [rich],
    (now) => removeEntry(now, boyz, LATER),
    { models: 0, hobby: undefined, hobbyBefore: cut, units: undefined },
  ],
  ['the same count', [rich], (now) => setModels(now, boyz, 10, LATER), 'nothing'],
  [
    'no models of a unit that isn’t in the collection',
    [],
    (now) => setModels(now, boyz, 0, LATER),
    'nothing',
  ],
  ['a wish alone', [], (now) => setWant(now, boyz, 2, LATER), { models: 0, want: 2 }],
  [
    'a fulfilled wish',
    [rich],
    (now) => fulfilWish(now, boyz, LATER),
    { models: 12, want: undefined, units: undefined },
  ],
  [
    'more painted than there are',
    [owned('boyz', 10)],
    (now) => setHobby(now, boyz, { painted: 9, built: 9 }, LATER),
    { hobby: { painted: 9, built: 1 } },
  ],
  [
    'painting progress without models',
    [owned('boyz', 0)],
    (now) => setHobby(now, boyz, { painted: 1, built: 0 }, LATER),
    'nothing',
  ],
  [
    'models by name',
    [rich],
    (now) => setMakeup(now, boyz, { Nob: 1, Boy: 4, '': 3 }, LATER),
    {
      models: 5,
      makeup: { Nob: 1, Boy: 4 },
      hobby: { painted: 3, built: 2 },
      hobbyBefore: cut,
      units: undefined,
    },
  ],
  [
    'the unit of 20 is removed from 30 models',
    [owned('boyz', 30)],
    (now) => setUnitsOfSize(now, boyz, { sizes: [10, 20], size: 20, count: 0 }, LATER),
    { models: 10, units: { 10: 1 } },
  ],
  [
    'a unit of 5 is added to 12 models',
    [owned('boyz', 12)],
    (now) => setUnitsOfSize(now, boyz, { sizes: [5, 10], size: 5, count: 1 }, LATER),
    { models: 17, units: { 5: 1, 10: 1 } },
  ],
  [
    'other uses, each once and never itself',
    [owned('boyz', 1)],
    (now) => setAlsoAs(now, boyz, ['b', 'boyz', '', 'b', 'c'], LATER),
    { alsoAs: ['b', 'c'] },
  ],
  [
    'the last unit of a datasheet whose id has changed',
    [rich],
    (now) => setUnitsOfSize(now, renamed, { sizes: [10], size: 10, count: 0 }, LATER),
    { models: 0, hobby: undefined, hobbyBefore: cut, units: {} },
  ],
  [
    'the same wish for a datasheet whose id has changed',
    [owned('boyz', 0, { want: 2 })],
    (now) => setWant(now, renamed, 2, LATER),
    'nothing',
  ],
  ['a name of spaces only', [owned('boyz', 1)], (now) => setLabel(now, boyz, '  \n ', LATER), 'nothing'],
])('an edit of the collection changes only the fields that it concerns: %s', (_, before, edit, expected) => {
  const collection = collectionOf(...before)
  const after = edit(collection)
  if (expected === 'nothing') {
    // The same object, not just an equal one: identity is how an edit shows that there is nothing
    // to save.
    expect(after).toBe(collection)
    return
  }
  expect(after.entries).toHaveLength(1)
  // `boyz` fills in the ids when there was no entry before. Fields expected as undefined may also
  // be missing, as `toEqual` treats both alike. For the datasheet with a new id this also checks
  // that the entry keeps its stored id.
  expect(after.entries[0]).toEqual({ ...boyz, ...before[0], ...expected, updatedAt: LATER })
  expect(after.updatedAt).toBe(LATER)
})

test('correcting a count within an hour restores the painting progress that the wrong count had cut off', () => {
  const at = (time: string) => `2026-01-01T${time}:00.000Z`
  const hobbyOf = ({ entries }: Collection) => entries[0]!.hobby
  const slip = setModels(collectionOf(rich), boyz, 1, at('10:00'))
  expect(hobbyOf(slip)).toEqual({ painted: 1, built: 0 })
  // A second wrong count mustn't replace the remembered progress of 3 painted and 5 built by the 1
  // painted that the first one left.
  const gone = setModels(slip, boyz, 0, at('10:01'))
  expect(hobbyOf(setModels(gone, boyz, 10, at('10:02')))).toEqual(rich.hobby)
  // The hour runs from the cut, not from the entry's latest edit: the wish at 11:59 doesn't keep
  // the progress of 10:00 alive until 12:00.
  const wished = setWant(gone, boyz, 9, at('11:59'))
  expect(hobbyOf(setModels(wished, boyz, 10, at('12:00')))).toBeUndefined()
  // Progress that the player enters after the cut replaces the remembered one, so the greater
  // count no longer brings back 3 and 5.
  const told = setHobby(slip, boyz, { painted: 0, built: 1 }, at('10:01'))
  expect(hobbyOf(setModels(told, boyz, 10, at('10:02')))).toEqual({ painted: 0, built: 1 })
})

test('invalid counts and names are corrected', () => {
  expect(cleanLabel('  two \n\t words ')).toBe('two words')
  expect(cleanLabel('x'.repeat(70))).toHaveLength(60)
  // NaN becomes 0, which leaves room for all 5 models as built.
  expect(clampHobby(5, { painted: Number.NaN, built: 7 })).toEqual({ painted: 0, built: 5 })
  // An edit on another device can leave a breakdown with more models than there are.
  expect(unitBreakdown(12, [5, 10], { 10: 2 }).bySize).toEqual([
    { size: 10, units: 1 },
    { size: 5, units: 0 },
  ])
  // Two units of 5 use up 10 of the 12 models and leave 2 loose. The stored breakdown is kept
  // here, though a 10 would fit as well.
  expect(unitBreakdown(12, [5, 10], { 5: 2 })).toMatchObject({ loose: 2 })
})

test('invalid entries are dropped from a stored collection, and damaged fields are corrected', () => {
  // The two entries of boyz end up as one, the later with 6 models. The entry of nobz is dropped,
  // because its count isn't a number.
  const stored = {
    entries: [
      { ...owned('boyz', 5), edition: '10e', want: -1, hobby: { painted: 9 }, alsoAs: ['boyz'], newField: 1 },
      { ...owned('boyz', 6), updatedAt: LATER },
      { ...owned('nobz', 5), models: 'five' },
      { ...owned('lord', 5), edition: 'hh3', name: undefined },
    ],
    updatedAt: TEST_TIME,
  }
  const { collection, isWhole } = parseCollection(JSON.stringify(stored))
  expect(isWhole).toBe(false)
  expect(collection.entries).toEqual([
    owned('boyz', 6, { updatedAt: LATER }),
    owned('lord', 5, { edition: 'hh3' }),
  ])
  // Text that isn't valid JSON, or has the wrong shape, gives an empty collection that is marked
  // as not whole, and doesn't throw.
  for (const text of ['[]', '{', '{"entries":7}'])
    expect(parseCollection(text)).toMatchObject({ isWhole: false, collection: { entries: [] } })
  const saint = { role: 'Epic Hero', pricing: [{ models: 2, points: 80 }] }
  expect(fixedCopySize(saint)).toBe(2)
  // Without a `v`, the 5 stored models are converted by the fixed size of 2: 5 / 2 is 2.5, rounded
  // up to 3.
  expect(upgradedCollection({ ...collectionOf(owned('saint', 5)), v: undefined }, () => saint)).toMatchObject(
    {
      entries: [{ models: 3 }],
      v: 2,
    },
  )
})

test('merging two versions keeps the newer one of each entry', () => {
  // Here a has the same time on both sides, b is newer in the second version, and c has an
  // unreadable time there, which loses to a valid one. The a of another edition is an entry of its
  // own.
  const mine = collectionOf(owned('a', 1), owned('b', 1), owned('c', 1))
  const theirs = collectionOf(
    owned('a', 9),
    owned('b', 9, { updatedAt: LATER }),
    owned('c', 9, { updatedAt: 'no time' }),
    owned('a', 3, { edition: 'hh3' }),
  )
  const merged = mergeCollections(mine, theirs)
  expect(merged.entries.map(({ models }) => models)).toEqual([9, 9, 1, 3])
  // If both versions have the same time, both devices keep the same one.
  expect(mergeCollections(theirs, mine).entries[0]).toMatchObject({ models: 9 })
  expect(merged.updatedAt).toBe(LATER)
  // A merge that brings nothing new returns its first argument itself.
  expect(mergeCollections(merged, theirs)).toBe(merged)
})

test('a unit can be moved to a shelf that already has models of it', () => {
  const { collection, shelf } = newShelf(
    collectionOf(
      owned('boyz', 5, { hobby: { painted: 2, built: 0 }, want: 1 }),
      owned('nobz', 3, { edition: 'hh3' }),
    ),
    'orks',
    '  Display \n case ',
    TEST_TIME,
    () => 'x',
  )
  expect(shelf).toBe('orks~x')
  expect(newShelf(collection, shelf, 'Another', TEST_TIME, () => 'x').shelf).toBe('')
  // Now 5 boyz stand on the main shelf and 3 on the new one. The move has to add them up to 8 and
  // take the painting progress and the wish along.
  const both = setModels(collection, { ...boyz, factionId: shelf }, 3, TEST_TIME)
  const moved = moveEntry(both, { unitId: 'boyz', from: 'orks', to: shelf }, LATER)
  expect(moved.entries.find((entry) => entry.factionId === shelf && entry.models)).toMatchObject({
    models: 8,
    hobby: { painted: 2, built: 0 },
    want: 1,
  })
  // `toMatchObject` also compares the length of an array, so this proves that the emptied main
  // shelf isn't listed, nor the one with models of another edition.
  expect(groupCollectionByShelf(moved, (id) => id)).toMatchObject([
    { shelf, name: 'Display case', models: 8 },
  ])

  // Removing a shelf sends its models back to the faction's main shelf. That one can be renamed
  // but not removed, as the last check shows.
  const home = removeShelf(moved, shelf, LATER)
  expect(shelvesOf(home, 'orks')).toEqual(['orks'])
  expect(ownedModels(home, 'boyz')).toBe(8)
  const named = renameShelf(home, 'orks', 'Waaagh', TEST_TIME)
  expect(removeShelf(named, 'orks', TEST_TIME)).toBe(named)
})

const gretchin = {
  role: 'Infantry',
  pricing: [
    { models: 11, points: 40, counts: { Gretchin: 10, Runtherd: 1 } },
    { models: 22, points: 80, counts: { Gretchin: 20, Runtherd: 2 } },
  ],
}

test('units that are sold as a mix of models are counted and fielded by model', () => {
  // 25 models are the tier of 22 and 3 more, and the 3 count as Gretchin: 20 + 3 = 23.
  expect(readBareCount(gretchin, 25)).toEqual({ Gretchin: 23, Runtherd: 2 })
  expect(readBareCount(gretchin, 11)).toEqual({ Gretchin: 10, Runtherd: 1 })
  expect(makeupBox(gretchin, 'Gretchin')).toBe(10)
  const stored = { Gretchin: 3, Runtherd: 2 }
  expect(entryMakeup(gretchin, { models: 5, makeup: stored })).toEqual(stored)
  // The stored makeup adds up to 5, so it's only valid for 5 models. For 6 it's ignored and the
  // bare count is divided anew, which is too small for a Runtherd.
  expect(entryMakeup(gretchin, { models: 6, makeup: stored })).toEqual({ Gretchin: 6, Runtherd: 0 })
  const troopers = (dear: number) => ({
    pricing: [10, 5].map((n) => ({ models: n, points: n === 10 ? dear : 100, counts: { Trooper: n } })),
  })
  // Ten troopers can be one unit of 10 or two units of 5, which cost 200 points together. If the
  // unit of 10 costs 200 too, the single unit is picked; at 180 the two smaller ones are worth
  // more. `most` limits the number of copies, so 0 gives no picks.
  const fielded = (dear: number, most: number) => fieldByMakeup(troopers(dear), { Trooper: 10 }, most).picks
  expect(fielded(200, 3)).toEqual([{ tierIndex: 0, copies: 1 }])
  expect(fielded(180, 3)).toEqual([{ tierIndex: 1, copies: 2 }])
  expect(fielded(200, 0)).toEqual([])
})

test('the pool of owned models hands out each model only once, and a unit’s own models first', () => {
  // The 8 models of b can also be used as a, so a has 6 + 8 = 14 in total.
  const collection = collectionOf(
    owned('b', 8, { alsoAs: ['a'] }),
    owned('a', 6, { hobby: { painted: 4, built: 1 } }),
  )
  expect(ownedAs(collection, 'a')).toBe(14)
  // If both datasheets have since become one, each model still counts once.
  expect(ownedAs(collection, ['ab', 'a', 'b'])).toBe(14)
  const pool = shelfPool(collection)
  const tally = emptyTally()
  expect(pool.draw('a', 10, tally)).toBe(10)
  // The 6 own models go first: 4 painted, 1 built and 1 on the sprue. The other 4 come from b,
  // which has no progress recorded. That leaves 4 in the pool, so the next draw asks for 5 and
  // gets 4.
  expect(tally).toEqual({ painted: 4, built: 1, onSprue: 1, untracked: 4 })
  expect(pool.draw('a', 5)).toBe(4)
  expect(hobbyTotals(collection.entries)).toEqual({
    painted: 4,
    built: 1,
    onSprue: 1,
    tracked: 6,
    untracked: 8,
  })

  const squads = shelfPool(collectionOf(owned('c', 4)))
  const rows = () => ({ Sergeant: 2, Trooper: 2 })
  // No makeup is stored for the 4 models, so `rows` says what they are. One Sergeant and both
  // Troopers are handed out, which makes 3 although 4 Troopers were asked for. The Sergeant that
  // remains is what the next draw gets.
  expect(squads.drawMakeup('c', { Sergeant: 1, Trooper: 4 }, rows)).toBe(3)
  expect(squads.draw('c', 5)).toBe(1)
})
