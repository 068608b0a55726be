import { sha256 as digest } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'

export const sha256 = (text: string): Promise<string> => sha256OfBytes(new TextEncoder().encode(text))

export async function sha256OfBytes(bytes: Uint8Array): Promise<string> {
  // Browsers offer their own digest only to pages that are served with encryption.
  const native = globalThis.crypto?.subtle
  const hash = native && (await native.digest('SHA-256', bytes as Uint8Array<ArrayBuffer>))
  return bytesToHex(hash ? new Uint8Array(hash) : digest(bytes))
}
