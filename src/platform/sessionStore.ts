import '@/platform/webCrypto'
import { xchacha20poly1305 } from '@noble/ciphers/chacha.js'
import {
  bytesToHex,
  bytesToUtf8,
  hexToBytes,
  managedNonce,
  randomBytes,
  utf8ToBytes,
} from '@noble/ciphers/utils.js'
import * as SecureStore from 'expo-secure-store'
import { storage } from '@/platform/storage'

const KEY_NAME = 'quorvel.session.key'
const seal = managedNonce(xchacha20poly1305)
let reading: Promise<Uint8Array> | undefined

async function readKey(): Promise<Uint8Array> {
  const kept = await SecureStore.getItemAsync(KEY_NAME)
  if (kept) return hexToBytes(kept)
  const key = randomBytes(32)
  await SecureStore.setItemAsync(KEY_NAME, bytesToHex(key))
  return key
}

function sessionKey(): Promise<Uint8Array> {
  if (!reading) {
    reading = readKey()
    reading.catch(() => {
      reading = undefined
    })
  }
  return reading
}

/** Stores the sign-in session, encrypted with a key that only the device's key store holds. */
export const sessionStore = {
  async getItem(name: string): Promise<string | null> {
    const sealed = await storage.get(name)
    if (!sealed) return null
    const key = await sessionKey()
    try {
      return bytesToUtf8(seal(key).decrypt(hexToBytes(sealed)))
    } catch {
      // Encrypted with another device's key, for example after restoring a backup: the user signs in again.
      return null
    }
  },
  async setItem(name: string, text: string): Promise<void> {
    await storage.set(name, bytesToHex(seal(await sessionKey()).encrypt(utf8ToBytes(text))))
  },
  removeItem: (name: string): Promise<void> => storage.remove(name),
}
