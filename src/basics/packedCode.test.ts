import { deflateSync } from 'fflate'
import { expect, test } from 'vitest'
import { toBase64 } from './base64'
import { packCode, unpackCode } from './packedCode'

const value = { n: 'Zażółć 💀', o: [['a', null]] }
const code = packCode('AB1', value)

test.each([
  ['alone', code, value],
  ['in the middle of a text', `Look:\n\n"${code}". Nice?`, value],
  ['with extra padding at its end', `${code}==`, value],
  [
    'with characters that an account can’t store',
    packCode('AB1', { n: 'A\0n\ud83dn', 'k\0': 1, o: ['\udc80', 2] }),
    { n: 'Ann', o: ['', 2] },
  ],
  ['of another kind', packCode('CD1', value), null],
  ['with a line break in it', `${code.slice(0, 9)}\n${code.slice(9)}`, null],
  ['that ends after its prefix', 'AB1 ', null],
  ['with incomplete JSON', `AB1${toBase64(deflateSync(new Uint8Array([123, 34])))}`, null],
  ['that unpacks to 3 MB', packCode('AB1', 'a'.repeat(3_000_000)), null],
])('a code %s gives its value, or null if it is damaged or of another kind', (_, text, found) => {
  expect(unpackCode('AB1', text)).toEqual(found)
})
