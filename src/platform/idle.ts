const idle: (run: () => void) => unknown = globalThis.requestIdleCallback ?? ((run) => setTimeout(run, 1000))

/** Runs something once the player waits for nothing else. The returned function calls it off. */
export function whenIdle(run: () => void): () => void {
  let wanted = true
  idle(() => {
    if (wanted) run()
  })
  return () => {
    wanted = false
  }
}

/** Works through the items, each in a pause of its own: a tap never has to wait for all of them. */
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

/** Less than a player notices. */
const WORK_MS = 30

/** Runs steps to their end, with a pause whenever they have taken their time, so that taps are answered. */
export async function inPauses<T>(steps: Generator<unknown, T>, workMs = WORK_MS): Promise<T> {
  let since = Date.now()
  for (;;) {
    const step = steps.next()
    if (step.done) return step.value
    if (Date.now() - since < workMs) continue
    await new Promise((resume) => setTimeout(resume))
    since = Date.now()
  }
}
