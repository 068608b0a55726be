import { strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { MAX_FILE_BYTES, readRosterFile } from './rosterFile'

const ros = strToU8(
  '\ufeff\n <roster name="A" battleScribeVersion="2"><forces><force><selections>' +
    '<selection name="Boyz"><profiles><profile typeName="Unit"/></profiles></selection></selections></force></forces></roster>',
)
const json = strToU8(
  JSON.stringify({ name: 'B', assets: { included: [{ name: 'Boyz', classification: 'Unit' }] } }),
)
const other = strToU8('{"name":"C"}')

test.each([
  ['a plain file', ros, 'battlescribe', 'A'],
  ['the .ros entry first', zipSync({ 'a.regiztry': json, 'b.ROS': ros }), 'battlescribe', 'A'],
  ['the .regiztry entry next', zipSync({ 'a.json': other, 'b.regiztry': json }), 'rosterizer', 'B'],
  ['else the first entry', zipSync({ 'a.txt': other, 'b.txt': json }), 'rosterizer', 'C'],
])('%s is read', (_, bytes, format, name) => {
  expect(readRosterFile(bytes)).toMatchObject({ format, army: { name } })
})

test.each([
  ['another text', strToU8('hello')],
  ['another document', strToU8('<html></html>')],
  ['an archive with nothing in it', zipSync({})],
  ['an archive of pictures', zipSync({ 'a.png': Uint8Array.of(137, 80) })],
  ['a file beyond the limit', new Uint8Array(MAX_FILE_BYTES + 1)],
])('%s is no roster', (_, bytes) => {
  expect(readRosterFile(bytes)).toBeUndefined()
})

test('half a file is broken, not empty', () => {
  expect(() => readRosterFile(json.slice(0, 40))).toThrow()
  expect(() => readRosterFile(ros.slice(0, 120))).toThrow()
})

test('an archive that swells is refused at once, also when it lies about its size', () => {
  const bomb = zipSync({ 'a.ros': new Uint8Array(60_000_000) })
  const lying = bomb.slice()
  const directory = new DataView(lying.buffer)
  // The size unpacked, in the entry's own head and in the archive's directory.
  directory.setUint32(22, 1000, true)
  directory.setUint32(directory.getUint32(lying.length - 6, true) + 24, 1000, true)
  for (const archive of [bomb, lying]) {
    const start = performance.now()
    expect(readRosterFile(archive)).toBeUndefined()
    expect(performance.now() - start).toBeLessThan(5000)
  }
})
