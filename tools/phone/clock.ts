/** The app's timers, which end with it. What fails in one is told. */
export function createClock(complain: (fault: unknown) => void) {
  const timers = new Map<number, NodeJS.Timeout>()
  let last = 0
  let over = false

  const start = (begin: (run: () => void) => NodeJS.Timeout, run: () => void): number => {
    last += 1
    if (over) return last
    const guarded = () => {
      try {
        run()
      } catch (error) {
        complain(error)
      }
    }
    timers.set(last, begin(guarded))
    return last
  }

  return {
    after: (ms: number, run: () => void) => start((guarded) => setTimeout(guarded, ms), run),
    every: (ms: number, run: () => void) => start((guarded) => setInterval(guarded, ms), run),
    stop(timer: number) {
      clearTimeout(timers.get(timer))
      timers.delete(timer)
    },
    stopAll() {
      over = true
      for (const timer of timers.values()) clearTimeout(timer)
    },
  }
}

export type Clock = ReturnType<typeof createClock>
