import '@/platform/webCrypto'

/** Without letters and digits that are taken for each other. */
export const CODE_ALPHABET = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'

/** A code that opens something to whoever knows it, so it must not be guessable. */
export function secretCode(length: number, alphabet = CODE_ALPHABET): string {
  // Bytes beyond the last whole round through the alphabet would favour its first signs.
  const fair = 256 - (256 % alphabet.length)
  let code = ''
  while (code.length < length) {
    for (const byte of crypto.getRandomValues(new Uint8Array(length - code.length))) {
      if (byte < fair) code += alphabet[byte % alphabet.length]
    }
  }
  return code
}
