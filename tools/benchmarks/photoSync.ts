// Measures the work that a phone does for each piece of a photo that is sent between a player's devices.

import { PIECE_BYTES } from '@/photos/sync/messages'
import { frame, seal, unframe, unseal } from '@/photos/sync/seal'
import { time } from './time'

const key = new Uint8Array(32).fill(7)
const nonce = new Uint8Array(24).fill(9)
const piece = new Uint8Array(PIECE_BYTES).map((_, at) => at % 251)
const header = { t: 'part', from: 'a', to: 'b', k: 'orks:boyz', at: 1, i: 0, n: 62, size: 8_000_000 }

for (const round of ['the first piece', 'the next one']) {
  const framed = time(`${round}: framing`, () => frame(header, piece))
  const envelope = time('  sealing and encoding', () => seal(key, framed, nonce))
  const plain = time('  decoding and opening', () => unseal(key, envelope))
  time('  unframing', () => unframe(plain!))
}
