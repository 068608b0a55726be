import { onAppActivity } from './appState'

/** Out of sight there are no frames. */
const LONGEST_MS = 100

const waiting = new Set<() => void>()

// A page that is closed gets neither frame nor timer any more.
onAppActivity((activity) => {
  if (activity === 'active') return
  for (const run of waiting) queueMicrotask(run)
  waiting.clear()
})

/** Runs something once the player sees what the present event has changed. The returned function calls it off. */
export function whenAnswered(run: () => void): () => void {
  const once = () => {
    if (waiting.delete(run)) run()
  }
  waiting.add(run)
  if (typeof requestAnimationFrame === 'undefined') setTimeout(once)
  else {
    requestAnimationFrame(() => setTimeout(once))
    setTimeout(once, LONGEST_MS)
  }
  return () => void waiting.delete(run)
}
