/**
 * The app's timers. They pause while the app is in the background, and end with it. Errors in them go to `complain`.
 */
export function createClock(complain: (fault: unknown) => void) {
  const timers = new Map<number, NodeJS.Timeout>()
  /** Callbacks that came due while the app was in the background. */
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
    /** Pauses the timers, or resumes them and runs what came due meanwhile. */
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
