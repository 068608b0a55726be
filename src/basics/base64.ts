import { strFromU8 } from 'fflate'

const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/'

const CODES = Uint8Array.from(ALPHABET, (sign) => sign.charCodeAt(0))
const PADDING = '='.charCodeAt(0)
/** The value of each character by its code; 64 if it isn't base64. */
const VALUES = new Uint8Array(128).fill(64)
CODES.forEach((code, value) => {
  VALUES[code] = value
})

export function toBase64(bytes: Uint8Array): string {
  const codes = new Uint8Array(Math.ceil(bytes.length / 3) * 4)
  for (let at = 0, to = 0; at < bytes.length; at += 3) {
    const bits = (bytes[at]! << 16) | ((bytes[at + 1] ?? 0) << 8) | (bytes[at + 2] ?? 0)
    codes[to++] = CODES[bits >> 18]!
    codes[to++] = CODES[(bits >> 12) & 63]!
    codes[to++] = CODES[(bits >> 6) & 63]!
    codes[to++] = CODES[bits & 63]!
  }
  codes.fill(PADDING, codes.length - ((3 - (bytes.length % 3)) % 3))
  return strFromU8(codes, true)
}

/** Skips line breaks, padding and whatever else isn't base64. */
export function fromBase64(text: string): Uint8Array {
  const bytes = new Uint8Array(Math.floor((text.length * 3) / 4))
  let length = 0
  let bits = 0
  let held = 0
  for (let at = 0; at < text.length; at++) {
    const value = VALUES[text.charCodeAt(at)] ?? 64
    if (value === 64) continue
    bits = ((bits << 6) | value) & 0xffff
    held += 6
    if (held < 8) continue
    held -= 8
    bytes[length++] = (bits >> held) & 255
  }
  return bytes.subarray(0, length)
}
