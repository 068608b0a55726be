import { sha256 as digest } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'

export async function sha256(text: string): Promise<string> {
  const bytes = new TextEncoder().encode(text)
  // Browsers keep their own digest from pages that are served without encryption.
  const native = globalThis.crypto?.subtle
  return bytesToHex(native ? new Uint8Array(await native.digest('SHA-256', bytes)) : digest(bytes))
}
