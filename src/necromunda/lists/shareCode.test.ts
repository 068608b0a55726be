import { expect, test } from 'vitest'
import { packCode } from '@/basics/packedCode'
import { testFighter, testGang } from '../testing'
import type { NecroGang } from './records'
import { decodeGang, encodeGang, fighterLabel, gangText } from './shareCode'

const TIME = '2026-05-01T10:00:00.000Z'

let made = 0
const newId = (prefix: string) => `${prefix}-${made++}`
const decode = (text: string) => decodeGang(text, newId, TIME)
const decodeValue = (value: object) => decode(packCode('QVNE1', { v: 1, x: [], ...value })).gang!

const NOT_A_GANG = 'That is not a Necromunda gang code.'

const weapon = { id: 'w', name: 'Lasgun', melee: false, short: '18"', ammo: '2+', traits: 'Plentiful' }
const gang = testGang('g', {
  name: 'Rust Kin',
  stash: ['rope'],
  territories: ['Old Ruins', 'Old Ruins'],
  tactics: [{ id: 't', name: 'Trap', note: 'x'.repeat(240) }],
  notes: 'secret',
  log: [{ id: 'e', at: TIME, kind: 'cycle', text: '2' }],
  fighters: [
    testFighter('f', {
      name: 'Hanna',
      type: 'Death Maiden',
      weapons: [weapon],
      wargear: ['Mesh armour'],
      skills: ['dodge', 'custom:Venom'],
      advances: [{ id: 'a', at: '2026-02-01', line: '+1 S', roll: 10 }],
      injuries: [
        { id: 'h', at: '2026-02-01', band: 'critical', d66: 64, healed: true },
        { id: 'i', at: '2026-03-01', band: 'recovery', d66: 34, was: 'ready' },
      ],
      notes: 'hers',
    }),
    testFighter('d', { name: 'Fallen', state: 'dead' }),
  ],
})

/** The gang without the parts that a code leaves out. */
const bare = ({ log: _, notes: __, ...rest }: NecroGang) =>
  JSON.parse(
    JSON.stringify(rest, (key, value) => (/^(id|createdAt|updatedAt)$/.test(key) ? undefined : value)),
  )

test.each([
  ['Hanna', 'Hanna (Ganger)'],
  ['Ganger 2', 'Ganger 2'],
  ['Gangerella', 'Gangerella (Ganger)'],
  ['', 'Ganger'],
])('a fighter named "%s" is listed as "%s"', (name, label) => {
  expect(fighterLabel(testFighter('f', { name, type: 'Ganger' }))).toBe(label)
})

test('the whole shared text can be read back as the same gang, each time with new ids', () => {
  const text = gangText(gang)
  expect(text.split('\n').slice(0, 5)).toEqual([
    'Rust Kin',
    'House Escher · Rating 50',
    '',
    'Hanna (Death Maiden): Lasgun, Mesh armour · Dodge, Venom',
    '',
  ])
  const [first, second] = [decode(text).gang!, decode(text).gang!]
  expect(bare(first)).toEqual(bare(gang))
  expect([first.log, first.notes, first.fighters[0]!.notes]).toEqual([[], undefined, 'hers'])
  expect([first.id === second.id, first.createdAt]).toEqual([false, TIME])
})

test.each([
  ['another version', packCode('QVNE1', { v: 2, x: [] })],
  ['a roster of another game', packCode('QVKT1', { v: 1, x: [] })],
  ['no fighters', packCode('QVNE1', { v: 1, x: {} })],
  ['10,000 fighters', packCode('QVNE1', { v: 1, x: Array(10_000).fill({}) })],
  ['a name of 5 million letters', packCode('QVNE1', { v: 1, x: [], n: 'a'.repeat(5_000_000) })],
  ['a code that was cut off', encodeGang(gang).slice(0, -40)],
  ['no code', 'Hello'],
])('a text with %s is refused', (_, text) => {
  expect(decode(text)).toEqual({ error: NOT_A_GANG })
})

test('invalid values in a code are replaced by harmless ones', () => {
  const found = decodeValue({ x: [{}, null], y: 0, c: '100', f: 'constructor', k: 5 })
  expect(found).toMatchObject({ name: 'Shared Gang', factionId: 'other', cycle: 1, credits: 0, tactics: [] })
  expect(found.fighters).toHaveLength(1)
  expect(found.fighters[0]).toMatchObject({ role: 'ganger', state: 'ready', profile: { M: 5 }, weapons: [] })
  const odd = { weapons: [null, {}], advances: [{ stat: 'constructor' }, { stat: 'Ld' }], profile: 'none' }
  const [fighter] = decodeValue({ x: [odd] }).fighters
  expect([fighter!.weapons.length, fighter!.advances.map(({ stat }) => stat)]).toEqual([1, [undefined, 'Ld']])
  expect(decodeValue({ s: Array(600).fill('rope') }).stash).toHaveLength(500)
})

test('a skill name in the code of an earlier version is replaced by the matching skill in the table', () => {
  expect(decodeValue({ x: [{ skills: ['custom:Hit & Run'] }] }).fighters[0]!.skills).toEqual(['hit-and-run'])
})

test('the name of a shared gang is shortened without splitting an emoji, and loses characters that the server can’t store', () => {
  expect(decodeValue({ n: `${'a'.repeat(29)}\0${'b'.repeat(30)}🔥` }).name).toBe(
    'a'.repeat(29) + 'b'.repeat(30),
  )
  expect(decodeValue({ n: 'x\ud83dy🔥' }).name).toBe('xy🔥')
})
