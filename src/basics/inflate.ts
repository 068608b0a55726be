import { Inflate, strFromU8, strToU8 } from 'fflate'

/**
 * Decompresses in small steps and returns null once the output reaches `limit`: malicious data could grow without end.
 */
function inflateBounded(packed: Uint8Array, limit: number): Uint8Array | null {
  const out = new Uint8Array(limit)
  let length = 0
  let full = false
  const stream = new Inflate((chunk) => {
    full ||= length + chunk.length >= limit
    if (full) return
    out.set(chunk, length)
    length += chunk.length
  })
  const step = 1024
  for (let at = 0; at < packed.length && !full; at += step) {
    stream.push(packed.subarray(at, at + step), at + step >= packed.length)
  }
  return full ? null : out.subarray(0, length)
}

const sameBytes = (a: Uint8Array, b: Uint8Array): boolean =>
  a.length === b.length && a.every((byte, at) => byte === b[at])

/** Unpacks a text from an untrusted source; null if it is damaged, or has `limit` bytes or more. */
export function inflateText(packed: Uint8Array, limit: number): string | null {
  const bytes = inflateBounded(packed, limit)
  const text = bytes && strFromU8(bytes)
  // Refuse a text with invalid UTF-8: decoding replaces the broken characters, which could change names.
  return text && sameBytes(strToU8(text), bytes) ? text : null
}
