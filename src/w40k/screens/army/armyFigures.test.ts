import { expect, test } from 'vitest'
import { army } from '@/w40k/battle/testing'
import { getUnit } from '@/w40k/data/registry'
import { unitCount } from '@/w40k/lists/listItems'
import { entry, list } from '@/w40k/lists/testing'
import {
  armyDetachments,
  armyPoints,
  armySections,
  isArmyBattleReady,
  sectionUnitCount,
  shownArmy,
  unitFacts,
  unitName,
  unitPrice,
  unitsArmyCanCreate,
} from './armyFigures'

const squad = list([
  entry('boss', { unitId: 'warboss', name: 'Warboss', attachedToUid: 'mob', points: 1 }),
  entry('mob', { unitId: 'boyz', name: 'Boyz', points: 2 }),
])

test.each([
  ['all alive', [], 'Attached Units'],
  ['the squad destroyed, its leader alive', ['mob'], 'Attached Units'],
  ['both destroyed', ['mob', 'boss'], 'Destroyed Units'],
])(
  'a leader and its squad are listed together, and as destroyed only once both are: %s',
  (_, dead, label) => {
    const sections = armySections(squad, new Set(dead))
    expect(sections.map((section) => [section[0], sectionUnitCount(section)])).toEqual([[label, 2]])
    expect(unitCount(squad)).toBe(1)
  },
)

test('only identical units are numbered, as in the running battle', () => {
  const mob = (uid: string, more = {}) => entry(uid, { unitId: 'boyz', name: 'Boyz', ...more })
  const mobs = list([mob('a'), mob('b', { upgradeName: 'Rokkits' }), mob('c'), entry('d', { name: 'Nob' })])
  expect(mobs.units.map((unit) => unitName(mobs, unit))).toEqual(['Boyz #1', 'Boyz', 'Boyz #2', 'Nob'])
})

test('the player’s own army shows today’s points, any other army the points that were shared with it', () => {
  const today = getUnit('11e', 'orks', 'boyz')!.points!
  const mob = armySections(squad, new Set())
    .flatMap(([, families]) => families.flat())
    .at(-1)!
  expect([unitPrice(squad, mob, true), unitPrice(squad, mob, false)]).toEqual([today, 2])
  expect(armyPoints(squad, false)).toBe(3)
  expect(armyPoints(squad, true)).toBeGreaterThan(today)
})

test('an army in play counts as battle ready unless its list says otherwise, an army in the log only if its list says so', () => {
  const shared = army('orks', [{ name: 'Boyz' }])
  expect([isArmyBattleReady(squad, true, undefined), isArmyBattleReady(squad, false, shared)]).toEqual([
    true,
    true,
  ])
  expect(isArmyBattleReady(squad, false, undefined)).toBe(false)
})

test('an army with units and detachments that this version doesn’t know can still be opened', () => {
  const strange = {
    ...army('constructor', [{ name: 'constructor', unitId: '__proto__', alliedFactionId: 'toString' }]),
    detachments: ['constructor', 'Unheard Of'],
  }
  const shown = shownArmy(undefined, strange)!
  expect(armyDetachments(shown).map(({ rules }) => rules)).toEqual([[], []])
  expect(unitsArmyCanCreate(shown)).toEqual([])
  const [[label, [[item]]]] = armySections(shown, new Set()) as [[string, [[never]]]]
  expect([label, unitFacts(shown, item)]).toEqual(['Allied', { size: 0, rows: [], loadout: [] }])
  expect(shownArmy(undefined, army('orks', []))).toBeUndefined()
})
