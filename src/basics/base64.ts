const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/'

const CHARACTERS = [...ALPHABET]
/** The value of each character by its code; 64 if it isn't base64. */
const VALUES = new Uint8Array(128).fill(64)
CHARACTERS.forEach((sign, value) => {
  VALUES[sign.charCodeAt(0)] = value
})

export function toBase64(bytes: Uint8Array): string {
  const whole = bytes.length - (bytes.length % 3)
  const groups: string[] = []
  for (let at = 0; at < whole; at += 3) {
    const bits = (bytes[at]! << 16) | (bytes[at + 1]! << 8) | bytes[at + 2]!
    groups.push(
      CHARACTERS[bits >> 18]! +
        CHARACTERS[(bits >> 12) & 63] +
        CHARACTERS[(bits >> 6) & 63] +
        CHARACTERS[bits & 63],
    )
  }
  if (whole < bytes.length) {
    const bits = (bytes[whole]! << 16) | ((bytes[whole + 1] ?? 0) << 8)
    const third = whole + 1 < bytes.length ? CHARACTERS[(bits >> 6) & 63] : '='
    groups.push(`${CHARACTERS[bits >> 18]}${CHARACTERS[(bits >> 12) & 63]}${third}=`)
  }
  return groups.join('')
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
