import { storage } from '@/platform/storage'

/** The stored text, or null; a failed read counts as missing. */
export async function kvGet(key: string): Promise<string | null> {
  try {
    return await storage.get(key)
  } catch {
    return null
  }
}

/** Ignores a failure: to be sure that a value was stored, read it back. */
export async function kvSet(key: string, value: string): Promise<void> {
  try {
    await storage.set(key, value)
  } catch {}
}

export async function kvRemove(key: string): Promise<void> {
  try {
    await storage.remove(key)
  } catch {}
}
