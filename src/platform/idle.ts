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
