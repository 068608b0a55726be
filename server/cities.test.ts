import { mkdtemp, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openCityDatabase } from './cities.ts'

type Value = string | number | { [name: string]: Value }

/**
 * Encodes a value as in the database that maps network addresses to cities: one byte for type and length, then the
 * value.
 */
function stored(value: Value): Buffer {
  if (typeof value === 'string')
    return Buffer.concat([Buffer.from([0x40 + value.length]), Buffer.from(value)])
  if (typeof value === 'object') {
    const entries = Object.entries(value)
    return Buffer.concat([Buffer.from([0xe0 + entries.length]), ...entries.flat().map(stored)])
  }
  const number = Buffer.alloc(9)
  if (!Number.isInteger(value)) {
    number.writeUInt8(0x68)
    number.writeDoubleBE(value, 1)
    return number
  }
  number.writeUInt8(0xc4)
  number.writeUInt32BE(value, 1)
  return number.subarray(0, 5)
}

test('an IP address is located in its city, or nowhere if only its country is known', async () => {
  const ulm = stored({ city: { names: { en: 'Ulm' } }, location: { latitude: 48.4, longitude: 9.99 } })
  const germany = stored({ location: { latitude: 51.5, longitude: 10.5 } })
  // A search tree with a single node: addresses up to 127 are on the left, the others on the right.
  const tree = Buffer.alloc(6 + 16)
  tree.writeUIntBE(1 + 16, 0, 3)
  tree.writeUIntBE(1 + 16 + ulm.length, 3, 3)
  const about = stored({ node_count: 1, record_size: 24, ip_version: 4 })
  const file = join(await mkdtemp(join(tmpdir(), 'quorvel-')), 'cities.mmdb')
  const mark = Buffer.from('\xab\xcd\xefMaxMind.com', 'latin1')
  await writeFile(file, Buffer.concat([tree, ulm, germany, mark, about]))

  const placeOf = await openCityDatabase(file)
  expect(placeOf('::ffff:82.1.2.3')).toEqual({ lat: 48.4, lng: 9.99, city: 'Ulm' })
  expect(placeOf('192.0.2.1')).toBeUndefined()
})
