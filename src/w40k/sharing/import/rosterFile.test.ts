/*
 * Checks how the reader of picked files tells the formats apart, with small rosters built in
 * memory as bytes and zip archives. Some results go on through `matchArmy`, so that a faction or a
 * loadout is tested against the game data. The rest pin down the difference between a file that
 * isn't a roster, which gives undefined, and a damaged roster, which throws.
 */
import { strFromU8, strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { measureCpuTime } from '@/platform/testing/measureCpuTime'
import { getFactionData } from '@/w40k/data/registry'
import { unitAsAdded } from '@/w40k/lists/loadout/initialLoadout'
import { list } from '@/w40k/lists/testing'
import { exportRoster } from '../export/exportRoster'
import { matchArmy } from './matchArmy'
import { MAX_ROSTER_FILE_BYTES, readRosterFile } from './rosterFile'

/**
 * The byte order mark and the blanks before the first tag are deliberate: the reader must skip
 * both to find the "<".
 */
const ros = strToU8(
  '\ufeff\n <roster name="A" battleScribeVersion="2"><forces><force><selections>' +
    '<selection name="Boyz"><profiles><profile typeName="Unit"/></profiles></selection></selections></force></forces></roster>',
)
const json = strToU8(
  JSON.stringify({ name: 'B', assets: { included: [{ name: 'Boyz', classification: 'Unit' }] } }),
)
const other = strToU8('{"name":"C"}')

// Each archive holds two entries with different roster names, so the expected name shows which one
// was picked. "b.ROS" wins although it comes second and is in capitals.
test.each([
  ['a plain file', ros, 'battlescribe', 'A'],
  ['the .ros entry first', zipSync({ 'a.regiztry': json, 'b.ROS': ros }), 'battlescribe', 'A'],
  ['the .regiztry entry next', zipSync({ 'a.json': other, 'b.regiztry': json }), 'rosterizer', 'B'],
  ['else the first entry', zipSync({ 'a.txt': other, 'b.txt': json }), 'rosterizer', 'C'],
])('a roster file is read: %s', (_, bytes, format, name) => {
  expect(readRosterFile(bytes)).toMatchObject({ format, army: { name } })
})

test.each([
  ['Imperium - Ultramarines', 'space-marines'],
  ['Imperium - Adeptus Astartes - White Scars', 'space-marines'],
  ['Imperium - Agents of the Imperium', 'imperial-agents'],
  ['Aeldari - Craftworlds', 'aeldari'],
  ['Imperium - Astra Militarum - Library', 'astra-militarum'],
])('the catalogue %s is the faction %s', (catalogue, id) => {
  // Only the opening tag of the force matches "<force>", as "<forces>" has another letter before
  // the bracket.
  const file = strToU8(strFromU8(ros).replace('<force>', `<force catalogueName="${catalogue}">`))
  expect(matchArmy(readRosterFile(file)!.army, '11e').factionId).toBe(id)
})

test('gear other than weapons survives an export to the app’s own file', () => {
  const at = { edition: '11e' as const, factionId: 'necrons' }
  const sheet = getFactionData('11e', 'necrons')!.units.find(({ name }) => name === 'Overlord')!
  const weapons = { Overlord: { 'Staff of light': 1, 'Resurrection orb': 1 } }
  const overlord = { ...unitAsAdded(sheet, undefined, at), comp: { counts: { Overlord: 1 }, weapons } }
  const roster = list([{ uid: 'u', ...overlord }], { factionId: 'necrons', factionName: 'Necrons' })
  const file = readRosterFile(strToU8(exportRoster(roster, 'yellowscribe')))!
  // `toEqual` compares the whole loadout, so an item that is lost, added or counted twice fails
  // the test too.
  expect(matchArmy(file.army, '11e').units[0]?.comp?.weapons).toEqual(weapons)
})

test.each([
  ['another text', strToU8('hello')],
  ['another document', strToU8('<html></html>')],
  ['an archive with nothing in it', zipSync({})],
  ['an archive of pictures', zipSync({ 'a.png': Uint8Array.of(137, 80) })],
  ['a file beyond the limit', new Uint8Array(MAX_ROSTER_FILE_BYTES + 1)],
])('%s isn’t read as a roster', (_, bytes) => {
  expect(readRosterFile(bytes)).toBeUndefined()
})

test('an incomplete file throws an error', () => {
  // Both pieces keep enough of their beginning to be recognised, so the error comes from parsing
  // what follows.
  expect(() => readRosterFile(json.slice(0, 40))).toThrow()
  expect(() => readRosterFile(ros.slice(0, 120))).toThrow()
})

test('an archive that unpacks to far too much is refused at once, even if it misstates its size', () => {
  // The 60,000,000 zeros pack into a small archive, which passes the check of the packed size.
  const bomb = zipSync({ 'a.ros': new Uint8Array(60_000_000) })
  const lying = bomb.slice()
  // `slice` made a copy with its own buffer, so these changes leave `bomb` as it was and offsets
  // count from the archive's start.
  const directory = new DataView(lying.buffer)
  // Misstate the unpacked size, both in the entry's header and in the archive's directory.
  directory.setUint32(22, 1000, true)
  // Without a comment, the archive's last record is 22 bytes long, and the directory's offset is 6
  // bytes before the end. The unpacked size is 24 bytes into the directory's entry.
  directory.setUint32(directory.getUint32(lying.length - 6, true) + 24, 1000, true)
  for (const archive of [bomb, lying]) {
    const reading = measureCpuTime(() => expect(readRosterFile(archive)).toBeUndefined())
    expect(reading).toBeLessThan(5000)
  }
})
