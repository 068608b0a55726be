import { onAppActivity } from './appState'

/** Out of sight there are no frames. */
const LONGEST_MS = 100

/** A browser holds timers back while a finger rests, but no messages. */
function soon(run: () => void) {
  if (typeof MessageChannel === 'undefined') return void setTimeout(run)
  const { port1, port2 } = new MessageChannel()
  port1.onmessage = () => {
    port1.close()
    run()
  }
  port2.postMessage(null)
}

const waiting = new Set<() => void>()
let isAway = false

// A page that is closed gets neither frame nor timer any more.
onAppActivity((activity) => {
  isAway = activity !== 'active'
  if (!isAway) return
  for (const run of waiting) queueMicrotask(run)
  waiting.clear()
})

/** Runs something once the player sees what the present event has changed. The returned function calls it off. */
export function whenAnswered(run: () => void): () => void {
  const once = () => {
    if (waiting.delete(run)) run()
  }
  waiting.add(run)
  if (isAway) queueMicrotask(once)
  else if (typeof requestAnimationFrame === 'undefined') setTimeout(once)
  else {
    requestAnimationFrame(() => soon(once))
    setTimeout(once, LONGEST_MS)
  }
  return () => void waiting.delete(run)
}
