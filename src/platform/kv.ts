import { storage } from '@/platform/storage'

/** The stored text, or null; a failure of the store counts as absent. */
export async function kvGet(key: string): Promise<string | null> {
  try {
    return await storage.get(key)
  } catch {
    return null
  }
}

/** A failure is swallowed: who must know whether a value was kept reads it back. */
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
