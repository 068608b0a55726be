import '@/platform/webCrypto'

/** Without letters and digits that are easily confused. */
export const CODE_ALPHABET = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'

/** A code that gives access to something, so it must be impossible to guess. */
export function secretCode(length: number, alphabet = CODE_ALPHABET): string {
  // Skip bytes beyond the largest multiple of the alphabet's length: they would favour its first characters.
  const fair = 256 - (256 % alphabet.length)
  let code = ''
  while (code.length < length) {
    for (const byte of crypto.getRandomValues(new Uint8Array(length - code.length))) {
      if (byte < fair) code += alphabet[byte % alphabet.length]
    }
  }
  return code
}
