import { CryptoDigestAlgorithm, digest, getRandomValues, randomUUID } from 'expo-crypto'

/** The phone's engine has no `crypto`; without it, sign-in in a browser would run with guessable secrets. */
const subtle = { digest: (_: string, data: BufferSource) => digest(CryptoDigestAlgorithm.SHA256, data) }
if (typeof globalThis.crypto?.subtle === 'undefined')
  Object.defineProperty(globalThis, 'crypto', {
    value: { getRandomValues, randomUUID, subtle },
    configurable: true,
    writable: true,
  })
