import { expect, test } from 'vitest'
import { getFactionData, getUnit } from '@/w40k/data/registry'
import type { Roster } from '../records'
import { army } from '../rules/testing'
import { patrolIssues } from './patrolIssues'
import { matchesBox, patrolEditAllowed, patrolRosterTx } from './patrolLists'
import {
  installCombatPatrols,
  offeredDetachments,
  patrolArmyRules,
  patrolById,
  patrolInSelection,
  patrolsFor,
  patrolUnit,
  patrolUnits,
} from './patrols'
import { patrolFromLine, readPatrolPicks } from './patrolText'

const box = patrolById('11e', 'dusk-wardens')!
const [warden, immortals, blades] = box.box.map((entry) => entry.unitId) as [string, string, string]

const counter = () => {
  let n = 0
  return () => `u${++n}`
}
const boxed = (old: Roster = army()) => patrolRosterTx(old, box, counter())
const change = (list: Roster, uid: string, fields: object): Roster => ({
  ...list,
  units: list.units.map((unit) => (unit.uid === uid ? { ...unit, ...fields } : unit)),
})

test('a box is found before its faction was read, and stands among its detachments once', () => {
  expect(patrolById('11e', 'rustfang-mob')?.name).toBe('Training Patrol Rustfang Mob')
  const faction = getFactionData('11e', 'necrons')!
  const own = faction.detachments!.filter((detachment) => !detachment.combatPatrol).length
  installCombatPatrols('11e', [faction])
  installCombatPatrols('11e', [faction])
  expect(faction.detachments!.slice(own).map((detachment) => detachment.combatPatrol)).toEqual([
    'silent-vigil',
    'dusk-wardens',
  ])
  expect(offeredDetachments(faction, {})).toHaveLength(own)
  expect(offeredDetachments(faction, { gameType: 'combat-patrol' })).toHaveLength(own)
  const mine = offeredDetachments(faction, { gameType: 'combat-patrol', patrolId: box.id })
  expect(mine.map((detachment) => detachment.name)).toEqual(['Dusk Wardens'])
  expect(patrolInSelection('11e', 'necrons', ['x', ' DUSK wardens'])).toBe(box)
})

test('box units are found under their own faction and edition', () => {
  expect(getUnit('11e', 'necrons', warden)?.combatPatrol).toBe(box.id)
  expect(getUnit('11e', 'orks', warden)).toBeUndefined()
  expect(patrolUnit('10e', warden)).toBeUndefined()
  expect(patrolUnit('11e', warden.replace('patrol11', 'patrol10'))).toBeUndefined()
})

test('every box is whole', () => {
  for (const each of patrolsFor('11e')) {
    const sheets = new Map(patrolUnits(each).map((sheet) => [sheet.id, sheet]))
    const names = [...sheets.values()].map((sheet) => sheet.name)
    expect(
      each.box.map(({ unitId, models }) => [unitId, sheets.get(unitId)?.pricing[0]?.models === models]),
    ).toEqual([...sheets.keys()].map((id) => [id, true]))
    expect(sheets.has(each.warlord)).toBe(true)
    for (const { unitId } of each.reserves ?? []) expect(sheets.has(unitId)).toBe(true)
    for (const sheet of sheets.values())
      for (const name of sheet.attachTo ?? []) expect(names).toContain(name)
    expect(getFactionData('11e', each.factionId)).toBeDefined()
    expect(patrolIssues(patrolRosterTx(army(), each, counter()))).toEqual([])
  }
})

test('a box plays with its army rule and the details of the only main rule', () => {
  const rule = (name: string, more = {}) => ({ name, description: name, ...more })
  const faction = {
    ...getFactionData('11e', 'necrons')!,
    armyRules: [
      rule('Old', { codexPreview: 'x' }),
      rule('reanimation protocols'),
      rule('Detail', { detail: true }),
      rule('Muster', { detail: true, musterOnly: true }),
    ],
  }
  const names = (abilities: typeof box.factionAbilities) =>
    patrolArmyRules({ ...box, factionAbilities: abilities }, faction).map((entry) => entry.name)
  expect(names(box.factionAbilities)).toEqual(['reanimation protocols', 'Detail'])
  expect(names([{ name: 'Own' }, { name: 'Gone', rule: 'Gone' }])).toEqual(['Own', 'Gone'])
})

test('a rebuilt box keeps what a player may choose, and nothing else', () => {
  const list = boxed()
  expect(list.units.map((unit) => unit.unitId)).toEqual([warden, immortals, immortals, blades])
  const edited = change(
    change(list, 'u1', {
      enhancementName: 'Marching Orders',
      enhancementDetachment: 'x',
      attachedToUid: 'u3',
    }),
    'u4',
    { warlord: true, tierIndex: 1, comp: { counts: {}, weapons: {} }, wargear: [], nickname: 'Gale' },
  )
  const rebuilt = boxed({ ...change(edited, 'u1', { warlord: false }), disposition: 'Disruption' })
  expect(rebuilt.disposition).toBeUndefined()
  expect(rebuilt.units[0]).toMatchObject({
    uid: 'u1',
    enhancementName: 'Marching Orders',
    attachedToUid: 'u3',
  })
  expect(rebuilt.units.map((unit) => unit.warlord)).toEqual([undefined, undefined, undefined, true])
  expect(rebuilt.units[3]).toEqual({
    uid: 'u4',
    unitId: blades,
    name: 'Tomb Blades',
    tierIndex: 0,
    points: 0,
    warlord: true,
  })
})

test('a box that was another list starts afresh, and a lost Warlord goes back to the box’s', () => {
  expect(boxed(army([{ uid: 'old', unitId: warden, warlord: true }])).units[0]).toMatchObject({
    uid: 'u1',
    warlord: true,
  })
  const list = boxed()
  const stray = { ...list.units[0]!, uid: 'stray', unitId: 'gone', warlord: true }
  const lost = {
    ...change(list, 'u1', { warlord: false, attachedToUid: 'stray' }),
    units: [...list.units, stray],
  }
  const rebuilt = boxed({
    ...lost,
    units: lost.units.map((unit) => (unit === stray ? unit : { ...unit, warlord: false })),
  })
  expect(rebuilt.units.filter((unit) => unit.warlord).map((unit) => unit.uid)).toEqual(['u1'])
  expect(rebuilt.units[0]?.attachedToUid).toBeUndefined()
})

test('edits leave a box its box', () => {
  const list = boxed()
  const allowed = (after: Roster) => patrolEditAllowed(list, after)
  expect(allowed({ ...change(list, 'u1', { enhancementName: 'x', attachedToUid: 'u2' }), name: 'New' })).toBe(
    true,
  )
  expect(allowed({ ...list, units: [...list.units].reverse() })).toBe(true)
  expect(allowed({ ...list, units: [...list.units, { ...list.units[1]!, uid: 'copy' }] })).toBe(false)
  expect(allowed(change(list, 'u2', { comp: { counts: {}, weapons: {} } }))).toBe(false)
  expect(allowed({ ...list, gameType: undefined })).toBe(false)
  const broken = change(list, 'u2', { tierIndex: 1 })
  expect([matchesBox(broken), patrolEditAllowed(broken, boxed(broken))]).toEqual([false, true])
  expect(patrolEditAllowed({ ...list, edition: '10e' }, army())).toBe(true)
})

test('findings of a boxed list', () => {
  const ids = (list: Roster) => patrolIssues(list).map((issue) => issue.id)
  const list = boxed()
  expect(ids({ ...list, patrolId: 'gone' })).toEqual(['patrol-unknown'])
  expect(ids({ ...list, edition: '10e' })).toEqual([])
  const two = change(change(list, 'u1', { enhancementName: 'Marching Orders', warlord: false }), 'u2', {
    enhancementName: 'Elsewhere',
    tierIndex: 1,
  })
  expect(ids(two)).toEqual(['patrol-box', 'patrol-enh-u2', 'patrol-enh-count', 'no-warlord'])
  expect(patrolIssues(two)[2]?.detail).toBe('Royal Warden: Marching Orders, Immortals: Elsewhere')
})

test.each([
  ['Combat Patrol: training patrol DUSK Wardens ', 'dusk-wardens'],
  ['  combat patrol (Übungspatrouille Dämmerwächter)', 'dusk-wardens'],
  ['Combat Patrol: Patrouille d’entraînement Veille silencieuse', 'silent-vigil'],
  ['Combat Patrol (500 points)', undefined],
  ['Combat Patrol', undefined],
])('"%s" names the box %s', (line, id) => {
  expect(patrolFromLine(line)?.id).toBe(id)
  expect(patrolFromLine(line, 'orks')).toBeUndefined()
})

test('a pasted list tells the picks of a box', () => {
  const text = [
    '• Enhancement: Marching Orders',
    'Combat Patrol: Dusk Wardens with Immortals',
    '+ Royal Warden (0 points)',
    '  • Enhancements: marching  orders (+0 pts)',
    'Attached: Immortals',
    '5x Immortals\r',
    'Warlord',
    'Tomb Blades, Warlord',
    'Warlord: Char1: Royal Warden',
  ].join('\n')
  expect(readPatrolPicks(text, box)).toEqual([
    { unitId: warden, enhancement: 'Marching Orders', warlord: true },
    { unitId: immortals, warlord: true },
    { unitId: blades, warlord: true },
  ])
})
