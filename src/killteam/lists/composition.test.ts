import { expect, test } from 'vitest'
import type { KTLimit, KTOperative } from '../data/records'
import { ktOperative, ktTeam, ktTeams } from '../data/teams'
import { testCard, testRoster, testTeam } from '../testing'
import {
  canAddMore,
  composition,
  type KTCompositionLine,
  teamFieldedCount,
  withEquipmentLimits,
} from './composition'
import { addOperative, equipmentMax, newRoster, toggleEquipment } from './roster'

const opsOf = (...ids: string[]) => ids.map((opId, at) => ({ uid: String(at), opId }))
const linesOf = (team: ReturnType<typeof testTeam>, ...ids: string[]) =>
  composition(team, opsOf(...ids)).lines.map(({ count, max, min }) => [count, max ?? min])

test('an operative that fits several limits counts towards the first one with room, or the very first if all are full', () => {
  const team = testTeam({
    operatives: [testCard('gunner', { slots: ['A', 'B'] })],
    limits: ['A', 'B'].map((category) => ({ category, max: 1 })),
  })
  expect(linesOf(team, 'gunner', 'gunner')).toEqual([
    [1, 1],
    [1, 1],
  ])
  expect(linesOf(team, 'gunner', 'gunner', 'gunner', 'unknown')).toEqual([
    [2, 1],
    [1, 1],
  ])
})

const perTwo: KTLimit = {
  category: 'A',
  max: 3,
  rules: [{ field: 'max', by: -1, per: [{ cat: 'Big', each: 2 }] }],
}

test.each([
  [1, 3],
  [2, 2],
  [3, 2],
  [8, 0],
])('a limit that falls by one for every two big operatives: with %i of them it is %i', (count, max) => {
  const team = testTeam({ operatives: [testCard('ogryn', { cats: ['Big'] })], limits: [perTwo] })
  expect(linesOf(team, ...Array(count).fill('ogryn'))).toEqual([[0, max]])
})

test('each limit lists the operatives that have changed it', () => {
  const changed = (...ids: string[]) =>
    composition(ktTeam('kommandos')!, opsOf(...ids)).lines.flatMap(({ changedBy = [] }) => changedBy)
  const [squig, grot] = ['Bomb Squig', 'Grot'].map(
    (cat) => ktTeam('kommandos')!.operatives.find(({ cats }) => cats.includes(cat))!.id,
  )
  expect([changed(squig!), changed(squig!, grot!)]).toEqual([[], ['Bomb Squig', 'Grot']])
})

test('an operative can be added until its limit is full', () => {
  const [leader, trooper] = [
    testCard('leader', { cats: ['Leader'], max: 1 }),
    testCard('t', { cats: ['Team'] }),
  ]
  const team = testTeam({
    operatives: [leader, trooper],
    limits: [
      { category: 'Leader', min: 1, max: 1 },
      { category: 'Team', min: 2, max: 2 },
    ],
  })
  const may = (...ids: string[]) => [leader, trooper].map((op) => canAddMore(team, opsOf(...ids), op))
  expect([may(), may('leader', 't'), may('leader', 't', 't')]).toEqual([
    [true, true],
    [false, true],
    [false, false],
  ])
})

test('every operative can be added to an empty roster, even one that changes the limits', () => {
  const refused = ktTeams().flatMap((team) => team.operatives.filter((op) => !canAddMore(team, [], op)))
  expect(refused.map(({ name }) => name)).toEqual([])
})

test('an option that a team may take only once is reported if two operatives have it', () => {
  const relic = { id: 'relic', name: 'Relic', weapons: [], teamMax: 1 }
  const choice = { id: 'c', name: 'C', min: 1, max: 1, default: 'relic', options: [relic] }
  const team = testTeam({ operatives: [testCard('a', { choices: [choice] })] })
  const over = (...ids: string[]) => composition(team, opsOf(...ids)).overOption
  expect([over('a'), over('a', 'a')]).toEqual([[], [{ name: 'Relic', count: 2, max: 1 }]])
})

test('a fifth piece of equipment is refused, unless a rule of the team or of an operative allows it', () => {
  const roster = testRoster('a', { equipment: ['a', 'b', 'c', 'd'] })
  expect(toggleEquipment(roster, 'e')).toBe(roster)
  expect(toggleEquipment(roster, 'b').equipment).toEqual(['a', 'c', 'd'])
  const supplied = { ...roster, teamId: 'ratling', ops: opsOf('ratling-fixer') }
  const five = toggleEquipment(supplied, 'e')
  expect([five.equipment.length, toggleEquipment(five, 'f') === five]).toEqual([5, true])
  expect(equipmentMax({ teamId: 'elucidian-starstriders', ops: [] })).toBe(5)
})

test.each([
  ['death-korps', ['watchmaster', 'trooper'], 10],
  ['blooded', ['traitor-chieftain'], 14],
  // The C.A.T. Unit and the Gheistskull together take one place, so the team has room for one more.
  ['imperial-navy-breachers', ['navis-c-a-t-unit'], 12],
])('%s has the right team size, and an incomplete roster lists its unmet checks', (id, ops, size) => {
  const team = ktTeam(id)!
  expect(teamFieldedCount(team)).toBe(size)
  const { checks, ok } = composition(team, opsOf(...ops))
  expect(ok).toBe(false)
  expect(checks.filter((check) => !check.ok).map(({ label, op }) => [label, op])).toEqual(
    id === 'imperial-navy-breachers' ? [['Navis Surveyor', 'Navis C.A.T. Unit']] : [],
  )
})

test('operatives that come with equipment count as missing until they are added', () => {
  const team = ktTeam('gellerpox-infected')!
  const specified = newRoster('a', team, '', '').ops
  const isWhole = (vermin: number, ...equipment: string[]) =>
    composition(withEquipmentLimits(team, equipment), [
      ...specified,
      ...opsOf(...Array(vermin).fill('cursemite')),
    ]).ok
  expect([isWhole(0), isWhole(0, 'Mutoid Vermin'), isWhole(4, 'Mutoid Vermin')]).toEqual([true, false, true])
})

test('the limit on Piercing weapons also counts a weapon that an operative always carries', () => {
  const team = ktTeam('inquisitorial-agents')!
  const withGun = (opId: string, gun: string) => {
    const [choice] = ktOperative(team, opId)!.choices!
    return { uid: gun, opId, picks: { [choice!.id]: choice!.options.find(({ name }) => name === gun)!.id } }
  }
  const guns = [
    withGun('gun-servitor', 'Plasma cannon'),
    withGun('kasrkin-gunner', 'Plasma gun'),
    withGun('kasrkin-gunner', 'Grenade launcher'),
  ]
  const troopers = Array(3).fill('kasrkin-trooper')
  const agents = ['interrogator', 'tome-skull', 'mystic', 'hexorcist', 'enlightener']
  const allowed = (last: string) => composition(team, [...opsOf(...agents, last, ...troopers), ...guns]).ok
  expect([allowed('autosavant'), allowed('pistolier')]).toEqual([true, false])
})

test.each([
  ['first', (ops: KTOperative[]) => ops, ({ ok }: KTCompositionLine) => ok],
  [
    'last',
    (ops: KTOperative[]) => ops.toReversed(),
    ({ count, max = count }: KTCompositionLine) => count <= max,
  ],
])('every team can be filled within its limits, starting with its %s datacards', (_, ordered, holds) => {
  const broken = ktTeams().filter((team) => {
    let roster = newRoster('a', team, team.name, '')
    for (let size = 0; size < 20; size++) {
      const next = ordered(team.operatives).find((op) => canAddMore(team, roster.ops, op))
      if (next) roster = addOperative(roster, next, `${size}`)
    }
    return !composition(team, roster.ops).lines.every(holds)
  })
  expect(broken.map(({ id }) => id)).toEqual([])
})
