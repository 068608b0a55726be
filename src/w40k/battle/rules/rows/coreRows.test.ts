/*
 * Tests two reminders that depend on how leaders and squads are joined: which units must take a
 * Battle-shock test, and which units fight first. Units are linked by `leads`, which holds the uid
 * of the unit they lead, and attached units are shown under a joint label. Casualties come in as a
 * loss count for Battle-shock and as a list of dead uids for Fights First.
 */
import { expect, test } from 'vitest'
import type { ForceUnit } from '../../force'
import { battleShockDue, battleShockTrigger } from '../battleShock'
import { lossKey } from '../modelLosses'
import { fightsFirstMarks, fightsFirstUnits } from './fightsFirst'

const unit = (uid: string, fields: Partial<ForceUnit> = {}): ForceUnit => ({
  name: uid,
  uid,
  list: 'l',
  keywords: [],
  ...fields,
})
const boyz = unit('Boyz', { models: 10 })
const boss = unit('Warboss', { leads: 'Boyz' })
/**
 * Leads the Warboss and not the Boyz, so the three form one unit only if the chain of leaders is
 * followed.
 */
const guard = unit('Nob', { leads: 'Warboss' })

// The last column holds the expected label for the 11th and then the 10th edition, with undefined
// if no test is due. A leader without `models` counts as one model: 10 Boyz with 6 lost and a
// Warboss make 5/11.
test.each([
  ['10 models, 5 lost', [boyz], 5, ['Boyz 5/10', undefined]],
  ['10 models, 6 lost', [boyz], 6, ['Boyz 4/10', 'Boyz 4/10']],
  ['a leader and 10 models, 5 lost', [boyz, boss], 5, [undefined, undefined]],
  ['a leader and 10 models, 6 lost', [boyz, boss], 6, ['Warboss + Boyz 5/11', 'Warboss + Boyz 5/11']],
  [
    'a leader, its guard and 10 models, 6 lost',
    [boyz, boss, guard],
    6,
    ['Warboss + Nob + Boyz 6/12', undefined],
  ],
  ['10 models, all lost', [boyz], 10, [undefined, undefined]],
  ['a leader whose squad is gone', [boyz, boss], 10, [undefined, undefined]],
])('each edition decides which units must take a Battle-shock test: %s', (_, units, lost, shown) => {
  const losses = { [lossKey(boyz, '')]: lost }
  const due = (['11e', '10e'] as const).map((edition) => battleShockDue(units, losses, [], edition))
  // Only the first due unit is compared, which is enough since each case has at most one joined
  // unit.
  expect(due.map(([first]) => first && `${first.name} ${first.left}/${first.of}`)).toEqual(shown)
})

test('the Battle-shock reminder pops up only when a unit has to test', () => {
  const due = battleShockDue([boyz], { [lossKey(boyz, '')]: 7 }, [], '11e')
  expect([battleShockTrigger([], '11e').prompt, battleShockTrigger(due, '11e').prompt]).toEqual([
    undefined,
    'reminder',
  ])
})

const first = { fightsFirst: true } as const

// The columns after the title are the units, the uids of the dead ones and the expected labels. A
// leader's own Fights First doesn't count for the joined unit, because the squad lacks it.
test.each<[string, ForceUnit[], string[], string[]]>([
  [
    'two squads of one name',
    [unit('a', { name: 'Boyz', ...first }), unit('b', { name: 'Boyz', ...first })],
    [],
    ['Boyz ×2'],
  ],
  [
    'a leader that gives Fights First to its squad',
    [boyz, { ...boss, givesFightsFirst: true }],
    [],
    ['Warboss + Boyz'],
  ],
  [
    'a squad without the leader that gave it Fights First',
    [boyz, { ...boss, givesFightsFirst: true }],
    ['Warboss'],
    [],
  ],
  ['a leader that has Fights First only for itself', [boyz, { ...boss, ...first }], [], []],
  [
    'a leader that has Fights First only for itself, without its squad',
    [boyz, { ...boss, ...first }],
    ['Boyz'],
    ['Warboss'],
  ],
])('the units that fight first are listed: %s', (_, units, dead, labels) => {
  expect(fightsFirstUnits(units, dead)).toEqual(labels)
})

test('an Upgrade of the squad lets its leader fight first, too', () => {
  const grants = [{ name: 'Fights First', description: '' }]
  const probes = [boyz, boss].map(({ name, keywords, uid, leads }) => ({ name, keywords, uid, leads }))
  // The marks come back in the order of the probes, so the first belongs to the Boyz, which carry
  // the Upgrade, and the second to the Warboss.
  const [host, leader] = fightsFirstMarks(
    [{ ...probes[0]!, upgrade: { name: 'Brawlers', points: 10, grants } }, probes[1]!],
    [],
  )
  const marked = [
    { ...boyz, ...host },
    { ...boss, ...leader },
  ]
  // The Upgrade belongs to the squad: the Boyz keep Fights First when the Warboss dies, but the
  // Warboss loses it when the Boyz die.
  expect([[], ['Warboss'], ['Boyz']].map((dead) => fightsFirstUnits(marked, dead))).toEqual([
    ['Warboss + Boyz'],
    ['Boyz'],
    [],
  ])
})
