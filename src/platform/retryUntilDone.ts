const FIRST_PAUSE_MS = 5000
const LONGEST_PAUSE_MS = 60_000

/** Repeats something until it succeeds, at growing intervals: a weak network may interrupt it. */
export async function retryUntilDone<T>(work: () => Promise<T>): Promise<T> {
  for (let pause = FIRST_PAUSE_MS; ; pause = Math.min(2 * pause, LONGEST_PAUSE_MS)) {
    try {
      return await work()
    } catch (error) {
      console.warn('to be tried again', error)
    }
    await new Promise((resolve) => setTimeout(resolve, pause))
  }
}
