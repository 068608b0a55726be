import { deflateSync, strToU8 } from 'fflate'
import { fromBase64, toBase64 } from './base64'
import { inflateText } from './inflate'

const MAX_TEXT_BYTES = 1_000_000

/**
 * Characters that an account can't store: NULs and half emojis. An item that contains one would never be saved there.
 */
const UNSTORABLE = /[\0\ud800-\udfff]/gu

function storable(key: string, value: unknown): unknown {
  if (key.search(UNSTORABLE) >= 0) return undefined
  return typeof value === 'string' ? value.replace(UNSTORABLE, '') : value
}

/**
 * Packs any value into a short text for a chat: `magic`, a word that shows what kind of code it is, then the compressed
 * value.
 */
export const packCode = (magic: string, value: unknown): string =>
  magic + toBase64(deflateSync(strToU8(JSON.stringify(value)), { level: 9 }))

/**
 * Reads the value of the first code in a text; null if there is none, or it is damaged. Removes characters that can't
 * be stored, but checks nothing else.
 */
export function unpackCode(magic: string, text: string): unknown {
  const at = text.indexOf(magic)
  const [packed] = (at < 0 ? null : /^[A-Za-z0-9+/=]+/.exec(text.slice(at + magic.length))) ?? []
  if (!packed) return null
  try {
    const json = inflateText(fromBase64(packed), MAX_TEXT_BYTES)
    return json ? JSON.parse(json, storable) : null
  } catch {
    return null
  }
}
