import { CryptoDigestAlgorithm, digestStringAsync } from 'expo-crypto'

/** SHA-256 of a text's UTF-8 bytes, in lower-case hexadecimal. */
export async function sha256(text: string): Promise<string> {
  return digestStringAsync(CryptoDigestAlgorithm.SHA256, text)
}
