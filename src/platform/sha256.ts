import { bytesToHex } from '@noble/hashes/utils.js'
import { CryptoDigestAlgorithm, digest, digestStringAsync } from 'expo-crypto'

/** SHA-256 of a text's UTF-8 bytes, in lower-case hexadecimal. */
export async function sha256(text: string): Promise<string> {
  return digestStringAsync(CryptoDigestAlgorithm.SHA256, text)
}

/** SHA-256 of bytes, computed by the device's native code: in JavaScript, a photo would take seconds. */
export async function sha256OfBytes(bytes: Uint8Array): Promise<string> {
  const hash = new Uint8Array(await digest(CryptoDigestAlgorithm.SHA256, bytes as Uint8Array<ArrayBuffer>))
  return bytesToHex(hash)
}
