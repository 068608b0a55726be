import { CryptoDigestAlgorithm, digest, getRandomValues, randomUUID } from 'expo-crypto'

/**
 * Provides `crypto`, which the phone's JavaScript engine lacks: without it, sign-in through a browser would use
 * guessable secrets.
 */
const subtle = { digest: (_: string, data: BufferSource) => digest(CryptoDigestAlgorithm.SHA256, data) }
if (typeof globalThis.crypto?.subtle === 'undefined')
  Object.defineProperty(globalThis, 'crypto', {
    value: { getRandomValues, randomUUID, subtle },
    configurable: true,
    writable: true,
  })
