import { deflateSync, Inflate, strToU8 } from 'fflate'
import { expect, test, vi } from 'vitest'
import type { Datasheet } from '@/w40k/data/records'
import { getFactionData } from '@/w40k/data/registry'
import { rosterPoints } from './loadout/points'
import {
  compactToRoster,
  decodeRosterShare,
  encodeRosterShare,
  listLinkUrl,
  MAX_SHARE_JSON_BYTES,
} from './shareCode'
import { entry, list } from './testing'

const [leader, second, squad] = getFactionData('11e', 'orks')!.units as [
  Datasheet,
  Datasheet,
  Datasheet,
  ...Datasheet[],
]
const pack = (bytes: Uint8Array): string =>
  `QVR1${Buffer.from(deflateSync(bytes, { level: 9 })).toString('base64')}`
const code = (value: unknown): string => pack(strToU8(JSON.stringify(value)))
const unit = (more: object = {}) => ({ i: squad.id, t: 0, ...more })
const read = (units: unknown[], more: object = {}) =>
  compactToRoster(decodeRosterShare(code({ f: 'orks', u: units, ...more }))!)

test('a list with two leaders on one unit survives its share code unchanged', () => {
  const sent = list(
    [
      entry('a', { unitId: leader.id, attachedToUid: 'c', warlord: true, nickname: 'Grót', split: true }),
      entry('b', { unitId: second.id, attachedToUid: 'c', enhancementName: 'Crown', enhancementPoints: 15 }),
      entry('c', {
        unitId: squad.id,
        comp: { counts: { Boy: 9 }, weapons: { Boy: { choppa: 9 } } },
        wargear: [{ name: 'Klaw', points: 5 }],
      }),
    ],
    { battleReady: false, disposition: 'Disruption', detachmentNames: ['War Horde'], notes: 'mine' },
  )
  const text = encodeRosterShare(sent)
  const got = compactToRoster(
    decodeRosterShare(`${text.slice(0, 60)}\n${text.slice(60).replace(/=+$/, '')}`)!,
  )
  const target = got.units[2]!.uid
  const { uid: _, points: __, name: ___, ...first } = got.units[0]!
  expect(first).toEqual({
    unitId: leader.id,
    tierIndex: 0,
    attachedToUid: target,
    warlord: true,
    nickname: 'Grót',
    split: true,
  })
  expect(got.units[1]).toMatchObject({
    attachedToUid: target,
    enhancementName: 'Crown',
    enhancementPoints: 15,
  })
  expect(got.units[2]).toMatchObject({ comp: sent.units[2]!.comp, wargear: sent.units[2]!.wargear })
  expect(got).toMatchObject({ battleReady: false, disposition: 'Disruption', detachmentNames: ['War Horde'] })
  expect(got.notes).toBeUndefined()
  expect(new Set(got.units.map((each) => each.uid)).size).toBe(3)
  expect(listLinkUrl(sent).split('c=')[1]).toMatch(/^QVR1[A-Za-z0-9%]+$/)
})

test('a code that inflates beyond the limit is refused, and inflating stops early', () => {
  const sized = (size: number) => {
    const empty = JSON.stringify({ f: 'orks', u: [], n: '' })
    return pack(strToU8(JSON.stringify({ f: 'orks', u: [], n: 'x'.repeat(size - empty.length) })))
  }
  expect(decodeRosterShare(sized(MAX_SHARE_JSON_BYTES - 1))?.f).toBe('orks')
  expect(decodeRosterShare(sized(MAX_SHARE_JSON_BYTES))).toBeNull()
  const push = vi.spyOn(Inflate.prototype, 'push')
  expect(decodeRosterShare(pack(new Uint8Array(20_000_000)))).toBeNull()
  expect(push.mock.calls.length).toBeLessThan(3)
})

test.each([
  ['a space before the code', ` ${code({ f: 'orks', u: [] })}`],
  ['a prefix in lower case', code({ f: 'orks', u: [] }).replace('QVR1', 'qvr1')],
  ['no faction', code({ u: [] })],
  ['units that aren’t an array', code({ f: 'orks', u: {} })],
  ['more units than any game has', code({ f: 'orks', u: Array(501).fill(unit()) })],
  ['invalid UTF-8', pack(Uint8Array.from([...strToU8('{"f":"orks","u":[],"n":"'), 0xff, ...strToU8('"}')]))],
  ['data that can’t be decompressed', 'QVR1AAAA'],
])('text without a valid list is refused: %s', (_, text) => {
  expect(decodeRosterShare(text)).toBeNull()
})

test('a share code with invalid or negative values neither crashes the app nor lowers the list’s points', () => {
  const honest = rosterPoints(read([unit(), unit()]))
  const hostile = read(
    [
      unit({
        c: 'all',
        at: 0,
        wg: [{ n: 'Gift', p: -500 }, null],
        w: -100,
        ep: -5,
        en: 'Crown',
        wl: 1,
        t: -1,
      }),
      null,
      unit({ at: 3, wl: 1, mn: { Boy: 'x' }, nk: 7 }),
      unit({ at: 2, c: { counts: { Boy: -3 }, weapons: {} } }),
    ],
    { d: 'War Horde', l: '2000', di: [] },
  )
  expect(hostile.units).toHaveLength(3)
  expect(hostile.units.map((each) => [each.warlord, each.attachedToUid, each.comp])).toEqual([
    [true, undefined, undefined],
    [undefined, undefined, undefined],
    [undefined, undefined, undefined],
  ])
  expect(rosterPoints(hostile)).toBeGreaterThanOrEqual(honest)
  expect(hostile).toMatchObject({ detachmentNames: [], pointsLimit: 2000, dpLimit: 3 })
})

test('an ally of a size that does not exist gets the default size at the ally price', () => {
  const ally = (t: number) => read([{ i: 'eversor-assassin', af: 'imperial-agents', t }])
  expect(ally(7).units[0]?.tierIndex).toBe(0)
  expect(rosterPoints(ally(7))).toBe(rosterPoints(ally(0)))
})

test('a code’s format sets the points limit, a format of another edition is ignored, and missing fields get defaults', () => {
  expect(read([], { g: 'kotc', l: 2000 })).toMatchObject({
    gameType: 'kotc',
    pointsLimit: 600,
    dpLimit: 2,
    edition: '11e',
  })
  const tenth = read([], { g: 'kotc', l: 2000, e: '10e' })
  expect([tenth.gameType, tenth.pointsLimit, tenth.name]).toEqual([undefined, 2000, 'Imported list'])
  expect(read([], { br: 0 }).battleReady).toBe(false)
  expect(read([]).battleReady).toBeUndefined()
})
