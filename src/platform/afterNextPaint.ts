import { onAppActivity } from './appState'

/** The longest wait for a frame: a hidden page gets none. */
const LONGEST_MS = 100

/** Like `setTimeout(run)`, but not delayed by browsers while a finger rests on the screen. */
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

// Run all waiting functions at once when the player leaves the app: a page that is being closed gets no more frames or
// timers.
onAppActivity((activity) => {
  isAway = activity !== 'active'
  if (!isAway) return
  for (const run of waiting) queueMicrotask(run)
  waiting.clear()
})

/** Runs something once the screen shows what the current event has changed. The returned function cancels it. */
export function afterNextPaint(run: () => void): () => void {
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
