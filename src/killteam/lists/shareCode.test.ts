/*
 * Checks that a roster survives being shared as text, that unusable texts are refused with the
 * right message, and that a damaged code still yields its valid parts. The sample roster is built
 * once, when the module loads, by passing the result of one update to the next. The tests then
 * read from it without changing it, so their order doesn't matter.
 */
import { expect, test } from 'vitest'
import { packCode } from '@/basics/packedCode'
import { ktTeam } from '../data/teams'
import { testGame } from '../testing'
import {
  addOperative,
  changeRulePicks,
  newRoster,
  pickOption,
  renameOperative,
  toggleEquipment,
} from './roster'
import { decodeRoster, encodeRoster, rosterText } from './shareCode'

const korps = ktTeam('death-korps')!
const TIME = '2026-05-01T10:00:00.000Z'
/**
 * Shared by the whole module, so ids differ between decodes as well as within one. No test may
 * expect a particular id.
 */
let made = 0
const newId = (prefix: string) => `${prefix}-${made++}`
const decoded = (text: string) => decodeRoster(text, newId, TIME)
/**
 * The fields in `value` are spread last, so a test can replace the version, team or operatives of
 * an otherwise acceptable code.
 */
const code = (value: object) => packCode('QVKT1', { v: 1, t: korps.id, o: [], ...value })

const gunner = korps.operatives.find(({ choices }) => choices?.length)!
const { id: choice, options } = gunner.choices![0]!
let roster = newRoster('kt-1', korps, 'Siege', TIME)
roster = addOperative(roster, gunner, 'g')
roster = renameOperative(roster, 'g', 'Żaba 💀')
roster = pickOption(roster, 'g', choice, options.at(-1)!.id)
roster = toggleEquipment(roster, 'Mines')
roster = changeRulePicks(roster, 'Doctrine', () => ['Siege'])

test('the whole shared text can be read back as the roster, without its notes and games', () => {
  const text = rosterText({ ...roster, notes: 'secret', games: [testGame('a')] })
  expect(text.split('\n').slice(0, 3)).toEqual(['Siege', 'Death Korps', ''])
  expect(text).toContain(`Żaba 💀 (${gunner.name}): `)
  expect(text).toContain('\nEquipment: Mines\n')
  const found = decoded(text)
  expect(found).toMatchObject({ dropped: 0, roster: { createdAt: TIME, updatedAt: TIME } })
  if (found.error !== undefined) throw new Error(found.error)
  // Uids are left out because decoding gives operatives new ones. Empty picks are left out because
  // the code writes them as null; spreading the resulting 0 adds no key.
  const strip = ({ ops, name, equipment, choices }: typeof roster) => ({
    name,
    equipment,
    choices,
    ops: ops.map(({ uid: _, picks, ...op }) => ({
      ...op,
      ...(Object.keys(picks ?? {}).length && { picks }),
    })),
  })
  expect(strip(found.roster)).toEqual(strip(roster))
  expect([found.roster.notes, found.roster.games]).toEqual([undefined, undefined])
})

test.each([
  ['no code', 'Hello', 'That is not a Kill Team roster code.'],
  [
    'the code of a gang',
    packCode('QVNE1', { v: 1, t: korps.id, o: [] }),
    'That is not a Kill Team roster code.',
  ],
  ['a code of a newer version', code({ v: 2 }), 'That is not a Kill Team roster code.'],
  ['thousands of operatives', code({ o: Array(5000).fill(7) }), 'That is not a Kill Team roster code.'],
  ['another team', code({ t: 'constructor' }), 'That roster’s kill team is not in this version of the app.'],
])('a text with %s is refused with the reason', (_, text, error) => {
  expect(decoded(text)).toEqual({ error })
})

test('only the valid parts of a hand-made code are imported', () => {
  // Of the four entries, the bare 7 and the unknown operative are dropped. The number 3 is
  // filtered out before equipment is cut to four, so it doesn't use up a place. `JSON.parse` is
  // needed because `__proto__` in an object literal would set the prototype instead of making a
  // key.
  const first = korps.operatives[0]!.id
  const text = code({
    n: 7,
    o: [[first, 7, { a: 1, b: 'x' }], 7, ['unknown', 'Ann', null], [first, 'x'.repeat(90)]],
    e: ['Mines', 3, 'a', 'b', 'c', 'd'],
    c: JSON.parse('{"__proto__":["x"],"Doctrine":["Siege",7],"Other":"x"}'),
  })
  expect(decoded(text)).toMatchObject({
    dropped: 2,
    roster: {
      name: 'Death Korps',
      ops: [
        { opId: first, picks: { b: 'x' } },
        { opId: first, name: 'x'.repeat(40) },
      ],
      equipment: ['Mines', 'a', 'b', 'c'],
      choices: { Doctrine: ['Siege'] },
    },
  })
  expect(decoded(encodeRoster(roster)).error).toBeUndefined()
})
