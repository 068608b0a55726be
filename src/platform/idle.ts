const idle: (run: () => void) => unknown = globalThis.requestIdleCallback ?? ((run) => setTimeout(run, 1000))

/** Runs something once the app is idle. The returned function cancels it. */
export function whenIdle(run: () => void): () => void {
  let wanted = true
  idle(() => {
    if (wanted) run()
  })
  return () => {
    wanted = false
  }
}

/** Works through the items, each in an idle period of its own, so that a tap never has to wait for all of them. */
export function eachWhenIdle<T>(items: readonly T[], work: (item: T) => void): () => void {
  let stop = () => {}
  const goOn = (at: number) => {
    if (at >= items.length) return
    stop = whenIdle(() => {
      work(items[at]!)
      goOn(at + 1)
    })
  }
  goOn(0)
  return () => stop()
}

/** The longest stretch of work, too short for a player to notice. */
const WORK_MS = 30

/** Runs the generator to the end, yielding to the event loop every `workMs` so that taps are still handled. */
export async function runInSlices<T>(steps: Generator<unknown, T>, workMs = WORK_MS): Promise<T> {
  let since = Date.now()
  for (;;) {
    const step = steps.next()
    if (step.done) return step.value
    if (Date.now() - since < workMs) continue
    await new Promise((resume) => setTimeout(resume))
    since = Date.now()
  }
}
