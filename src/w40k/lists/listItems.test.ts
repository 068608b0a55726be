/*
 * Checks how a list's units are arranged for display, by role or in the player's own order, and
 * how lists are grouped and units searched. Most tests share one small army whose datasheets come
 * from an edition installed beforehand. A helper flattens the sections into short strings, so that
 * a whole arrangement can be compared at once.
 */
import { beforeAll, expect, test } from 'vitest'
import { normalizeSearch } from '@/basics/searching'
import type { Datasheet } from '@/w40k/data/records'
import { installEdition } from '@/w40k/data/registry'
import { datasheet } from '@/w40k/data/testing'
import { groupRosterByRole, groupRostersByFaction, rosterItems, sinkDestroyed, unitCount } from './listItems'
import { entry, list } from './testing'
import { anchorOf, moveUnitTx, setMyOrderTx } from './unitOrder'
import { byListedPoints, matchHint, unitMatch } from './unitSearch'

const sheet = (id: string, role: string, more: Partial<Datasheet> = {}) => datasheet(id, { role, ...more })
beforeAll(() =>
  installEdition({
    id: '10e',
    label: '',
    source: '',
    factions: [
      {
        id: 'orks',
        name: 'Orks',
        edition: '10e',
        hasDatasheets: true,
        units: [
          sheet('boss', 'Character', { attachTo: ['boyz'] }),
          sheet('boyz', 'Battleline'),
          sheet('tank', 'Vehicle'),
          sheet('hut', 'Fortification'),
          sheet('odd', 'Squig'),
        ],
      },
    ],
  }),
)

const tenth = { edition: '10e' as const }
/**
 * The entries are deliberately out of display order, with the leader ahead of its squad and the
 * ally first, so a result in the right order can't come from the input.
 */
const army = list(
  [
    entry('ally', { alliedFactionId: 'x' }),
    entry('odd'),
    entry('hut'),
    entry('tank'),
    entry('boss', { attachedToUid: 'boyz' }),
    entry('boyz'),
  ],
  tenth,
)
/**
 * Attached units are joined by '+', separate ones by a space: 'tank boss+boyz' is a lone tank
 * followed by a squad with its leader.
 */
const shown = (roster = army) =>
  groupRosterByRole(roster, rosterItems(roster)).map(([label, families]) => [
    label,
    families.map((family) => family.map((item) => item.ru.uid).join('+')).join(' '),
  ])

test('units are grouped by role, a leader with its squad, and unknown roles come before allies', () => {
  expect(shown()).toEqual([
    ['Attached Units', 'boss+boyz'],
    ['Vehicle', 'tank'],
    ['Fortification', 'hut'],
    ['Squig', 'odd'],
    ['Allied', 'ally'],
  ])
  // Six entries, but the attached boss isn't counted.
  expect(unitCount(army)).toBe(5)
})

test('a leader and its squad move to the destroyed units only once both are destroyed', () => {
  const sections = groupRosterByRole(army, rosterItems(army))
  const labels = (...gone: string[]) =>
    sinkDestroyed(sections, (item) => gone.includes(item.ru.uid)).map(([label]) => label)
  expect(labels('boyz')).not.toContain('Destroyed Units')
  // The sections for attached units and vehicles are left empty here and disappear.
  expect(labels('boyz', 'boss', 'tank')).toEqual(['Fortification', 'Squig', 'Allied', 'Destroyed Units'])
})

test('a custom order starts from the order by role, moves attached units together, and adapts when units come and go', () => {
  const own = setMyOrderTx(army, true, 'now')
  // Only the squad's uid is stored; its leader has no place of its own.
  expect(own.unitOrder).toEqual(['boyz', 'tank', 'hut', 'odd', 'ally'])
  const moved = (uid: string, place: number) => moveUnitTx(own, { uid, place }, 'now').unitOrder
  // Moving the leader moves the squad. Without the squad, tank, hut, odd and ally have places 0 to
  // 3, so 2.5 falls between odd and ally. Places beyond either end, as below, mean first or last.
  expect(moved('boss', 2.5)).toEqual(['tank', 'hut', 'odd', 'boyz', 'ally'])
  expect(moved('ally', -4)?.[0]).toBe('ally')
  expect(moved('tank', 99)?.at(-1)).toBe('tank')
  // The squad is already first, so the very same object is expected back, not an equal copy.
  expect(moveUnitTx(own, { uid: 'boss', place: 0 }, 'now')).toBe(own)

  // 'gone' matches no unit and 'boss' is not the unit that its family is known by, so only 'tank'
  // has an effect. The others follow in their order by role.
  const stale = { ...own, unitOrder: ['gone', 'tank', 'boss'] }
  expect(shown(stale)).toEqual([['My Order', 'tank boss+boyz hut odd ally']])
  expect(shown(list([], { ...tenth, unitOrder: [] }))).toEqual([])
  // Two units attached to each other have no real end to the chain; the search for one must still
  // stop at either of them.
  const ring = list([entry('a', { attachedToUid: 'b' }), entry('b', { attachedToUid: 'a' })])
  expect(['a', 'b']).toContain(anchorOf(ring, 'a'))
  expect(setMyOrderTx(own, false, 'now').unitOrder).toBeUndefined()
})

test('lists are grouped by faction, the requested one first', () => {
  const of = (factionId: string) => list([], { factionId, factionName: factionId })
  const groups = groupRostersByFaction([of('b'), of('c'), of('a'), of('c')], 'c')
  expect(groups.map((group) => [group.factionId, group.rosters.length])).toEqual([
    ['c', 2],
    ['a', 1],
    ['b', 1],
  ])
})

test('a search finds units by name, former name, role, keyword, ability and weapon', () => {
  expect(normalizeSearch('Hérétique  Astartes!')).toBe('heretique astartes')
  // A tab is removed outright, not turned into a space.
  expect(normalizeSearch('a\tb')).toBe('ab')
  const weapon = { kind: 'melee' as const, range: '', a: '', skill: '', s: '', ap: '', d: '' }
  const nobz = sheet('Nobz', 'Infantry', {
    legacyNames: ['Skarboyz'],
    keywords: ['Mob'],
    abilities: [{ name: 'Da Boss', description: 'Lances break Nobzs.' }],
    weapons: [{ ...weapon, name: 'Big choppa', keywords: ['Lance', 'Mob killer'] }],
  })
  const match = (query: string) => {
    const found = unitMatch(nobz, query)
    return found && [found.kind, matchHint(found)]
  }
  // Some queries fit several fields, and the expected kind shows which wins: 'mob' is a keyword of
  // the unit and also begins a weapon's keyword, yet the unit's is reported. 'nobzs' appears in
  // the ability's text but counts as a name match.
  expect(['', 'obz', 'skar', 'infan', 'mob', 'lances', 'killer', 'nobzs', 'none'].map(match)).toEqual([
    ['name', ''],
    ['name', ''],
    ['counts-as', 'Skarboyz counts as this'],
    ['role', ''],
    ['keyword', 'Mob'],
    ['ability', 'Da Boss'],
    ['weapon', 'Big choppa'],
    ['name', ''],
    null,
  ])
  const dear = datasheet('dear', { points: 500 })
  expect(byListedPoints([datasheet('free'), dear]).map((each) => each.id)).toEqual(['dear', 'free'])
})
