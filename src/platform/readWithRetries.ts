const PAUSES_MS = [50, 200, 800]

/** Reads from the device's storage, and retries a few times before the read counts as failed. */
export async function readWithRetries<T>(read: () => Promise<T>): Promise<T> {
  for (const ms of PAUSES_MS) {
    try {
      return await read()
    } catch {
      await new Promise((resolve) => setTimeout(resolve, ms))
    }
  }
  return read()
}
