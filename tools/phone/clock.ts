/** The app's timers, which end with it and stand still while it is put away. What fails in one is told. */
export function createClock(complain: (fault: unknown) => void) {
  const timers = new Map<number, NodeJS.Timeout>()
  /** What came due while the app was put away. */
  const due = new Map<number, () => void>()
  let last = 0
  let isStill = false
  let over = false

  const start = (begin: (run: () => void) => NodeJS.Timeout, run: () => void): number => {
    last += 1
    if (over) return last
    const timer = last
    const guarded = () => {
      if (isStill) return void due.set(timer, guarded)
      try {
        run()
      } catch (error) {
        complain(error)
      }
    }
    timers.set(timer, begin(guarded))
    return timer
  }

  return {
    after: (ms: number, run: () => void) => start((guarded) => setTimeout(guarded, ms), run),
    every: (ms: number, run: () => void) => start((guarded) => setInterval(guarded, ms), run),
    /** Lets the timers stand still, or go on with what came due meanwhile. */
    stand(still: boolean) {
      isStill = still
      for (const [timer, run] of still ? [] : [...due]) if (due.delete(timer)) run()
    },
    stop(timer: number) {
      clearTimeout(timers.get(timer))
      timers.delete(timer)
      due.delete(timer)
    },
    stopAll() {
      over = true
      due.clear()
      for (const timer of timers.values()) clearTimeout(timer)
    },
  }
}

export type Clock = ReturnType<typeof createClock>
