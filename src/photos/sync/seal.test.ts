/*
 * Pins the derived keys and the sealed format to fixed values, so that a change that would cut
 * devices off from each other fails here. The other tests feed in malformed secrets, envelopes and
 * frames, which must give null instead of throwing.
 */
import { hexToBytes } from '@noble/ciphers/utils.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { expect, test } from 'vitest'
import { toBase64 } from '@/basics/base64'
import { deriveSyncKeys, frame, newSecret, parseSecret, seal, unframe, unseal } from './seal'

/**
 * Both ends are included: `bytes(0, 31)` has 32 bytes.
 */
const bytes = (from: number, to: number) => Uint8Array.from({ length: to - from + 1 }, (_, at) => from + at)

test('devices with different versions of the app derive the same channel and can read each other’s messages', () => {
  const secret = parseSecret('AAECAwQFBgcICQoLDA0ODxAREhMUFRYXGBkaGxwdHh8')
  expect(secret).toEqual(bytes(0, 31))
  const { channel, key } = deriveSyncKeys(secret!)
  expect(channel).toBe('photos-d24db3f3108493b72e72fbe0307b81f8')
  expect(bytesToHex(key)).toBe('c9567e52371b244d994594d27e4da670e7dcb4b1fc9cc5574e616b0cbc8c490a')
  // The fixed 24-byte nonce replaces the random default, which would make the result differ on
  // each run.
  const envelope = seal(key, frame({ t: 'x' }), bytes(64, 87))
  expect(envelope).toEqual({
    v: 1,
    n: 'QEFCQ0RFRkdISUpLTE1OT1BRUlNUVVZX',
    c: 'yK6I2MP8Q8nOkm1HXkNXCoPAxbqPhNJTiIACU5I=',
  })
  expect(unframe(unseal(key, envelope)!)).toEqual({ header: { t: 'x' }, body: new Uint8Array() })
})

test('a secret has 32 bytes, and is read in both base64 alphabets', () => {
  expect(newSecret()).toMatch(/^[\w-]{43}$/)
  expect(parseSecret(newSecret())).toHaveLength(32)
  expect(parseSecret(toBase64(new Uint8Array(32).fill(255)))).toEqual(new Uint8Array(32).fill(255))
  const wrong = [toBase64(bytes(0, 30)), toBase64(bytes(0, 32)), `${newSecret()} `, '', 32, null]
  expect(wrong.map(parseSecret)).toEqual(wrong.map(() => null))
})

test('a message that was changed, cut short or sealed by others can’t be opened', () => {
  const { key } = deriveSyncKeys(bytes(0, 31))
  const sound = seal(key, frame({ t: 'x' }, bytes(1, 9)))
  // Swaps one character for another valid one, so decoding succeeds and the authentication tag has
  // to catch the change.
  const flipped = `${sound.c[0] === 'A' ? 'B' : 'A'}${sound.c.slice(1)}`
  const damaged = [
    { ...sound, c: flipped },
    { ...sound, c: sound.c.slice(0, -4) },
    { ...sound, c: toBase64(bytes(1, 15)) },
    { ...sound, c: `${sound.c} ` },
    { ...sound, n: toBase64(bytes(1, 23)) },
    { ...sound, v: '1' },
    seal(hexToBytes('00'.repeat(32)), frame({ t: 'x' })),
    null,
    'text',
  ]
  expect(damaged.map((envelope) => unseal(key, envelope))).toEqual(damaged.map(() => null))
  expect(unseal(key, sound)).not.toBeNull()
  const beyond = frame({ t: 'x' })
  // Raises the header length from 9 to 10, so the header would end at 14 in a frame of 13 bytes.
  beyond[3]! += 1
  // The last frame keeps its length of 2, but its zeroed header isn't JSON.
  expect([bytes(1, 3), beyond, frame([]).fill(0, 4)].map(unframe)).toEqual([null, null, null])
})
