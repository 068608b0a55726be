const PAUSES_MS = [50, 200, 800]

/** What the device's store holds. One that doesn't answer for a moment is asked again before the read counts as failed. */
export async function reread<T>(read: () => Promise<T>): Promise<T> {
  for (const ms of PAUSES_MS) {
    try {
      return await read()
    } catch {
      await new Promise((resolve) => setTimeout(resolve, ms))
    }
  }
  return read()
}
