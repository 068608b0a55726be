import '@/platform/webCrypto'
import { xchacha20poly1305 } from '@noble/ciphers/chacha.js'
import { bytesToUtf8, concatBytes, randomBytes, utf8ToBytes } from '@noble/ciphers/utils.js'
import { hkdf } from '@noble/hashes/hkdf.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { fromBase64, toBase64 } from '@/basics/base64'
import { asRecord, type UnknownRecord } from '@/basics/readers'

// Seals messages between a player's own devices, so that the service in between can't read them.

const SECRET_BYTES = 32
const NONCE_BYTES = 24
const TAG_BYTES = 16
const VERSION = 1
/** The same for all devices, or they would not find each other. */
const SALT = utf8ToBytes('revoriv.image-pair')

export interface SealedMessage {
  v: number
  /** The nonce, in base64. `c` is the encrypted message with its authentication tag, also in base64. */
  n: string
  c: string
}

/** What the devices of one player derive from the secret that they share. */
export interface SyncCredentials {
  channel: string
  key: Uint8Array
}

export function deriveSyncKeys(secret: Uint8Array): SyncCredentials {
  const derive = (use: string, length: number) => hkdf(sha256, secret, SALT, utf8ToBytes(use), length)
  return { channel: `photos-${bytesToHex(derive('channel', 16))}`, key: derive('seal', 32) }
}

/** Reads both base64 alphabets; null for anything else. */
function decoded(text: unknown): Uint8Array | null {
  if (typeof text !== 'string' || !/^[\w+/-]*=*$/.test(text)) return null
  const signs = text.replace(/=+$/, '')
  return signs.length % 4 === 1 ? null : fromBase64(signs.replace(/-/g, '+').replace(/_/g, '/'))
}

export const newSecret = (): string =>
  toBase64(randomBytes(SECRET_BYTES)).replace(/\+/g, '-').replace(/\//g, '_').replace(/=/g, '')

export function parseSecret(text: unknown): Uint8Array | null {
  const secret = decoded(text)
  return secret?.length === SECRET_BYTES ? secret : null
}

/** Encrypts a message. Throws if the device has no secure source of random bytes. */
export function seal(key: Uint8Array, plain: Uint8Array, nonce = randomBytes(NONCE_BYTES)): SealedMessage {
  return { v: VERSION, n: toBase64(nonce), c: toBase64(xchacha20poly1305(key, nonce).encrypt(plain)) }
}

/** Decrypts a message; null if it was not sealed with this key. */
export function unseal(key: Uint8Array, envelope: unknown): Uint8Array | null {
  const { v, n, c } = asRecord(envelope) ?? {}
  if (v !== VERSION) return null
  const [nonce, sealed] = [decoded(n), decoded(c)]
  if (nonce?.length !== NONCE_BYTES || !sealed || sealed.length < TAG_BYTES) return null
  try {
    return xchacha20poly1305(key, nonce).decrypt(sealed)
  } catch {
    return null
  }
}

/** Joins a header and a body: the header's length in four bytes, the header as JSON, the body. */
export function frame(header: object, body: Uint8Array = new Uint8Array()): Uint8Array {
  const head = utf8ToBytes(JSON.stringify(header))
  const length = new Uint8Array(4)
  new DataView(length.buffer).setUint32(0, head.length)
  return concatBytes(length, head, body)
}

export function unframe(bytes: Uint8Array): { header: UnknownRecord; body: Uint8Array } | null {
  if (bytes.length < 4) return null
  const end = 4 + new DataView(bytes.buffer, bytes.byteOffset).getUint32(0)
  if (end > bytes.length) return null
  try {
    const header = asRecord(JSON.parse(bytesToUtf8(bytes.subarray(4, end))))
    return header ? { header, body: bytes.subarray(end) } : null
  } catch {
    return null
  }
}
