/** Extensions run scripts of theirs in the page. Safari hides the addresses of these. */
const EXTENSION = /extension:\/\/|webkit-masked-url:/

/** As many as the crash log keeps: what newer ones have pushed out of it is told again. */
const MOST_TOLD = 6

/** Whether the first place that its trace names is an extension's. */
function isForeign(error: unknown): boolean {
  const trace = String((error as Partial<Error>).stack).split('\n')
  return EXTENSION.test(trace.find((line) => line.includes('://')) ?? '')
}

/**
 * Tells of what neither the app nor a promise of it has caught. Without an error of their own come only the browser's
 * "ResizeObserver loop" and the faults in scripts of other sites.
 */
export function onUncaught(listener: (error: unknown, isFatal?: boolean) => void): void {
  let told: string[] = []
  const tell = (error: unknown) => {
    if (!error || isForeign(error)) return
    // One failure breaks off each promise that waits for it, and those of timers may come back at every turn.
    const { message = error, stack } = error as Partial<Error>
    const text = `${message} ${stack}`
    if (told.includes(text)) return
    told = [text, ...told].slice(0, MOST_TOLD)
    listener(error)
  }
  window.addEventListener('error', ({ error }) => tell(error))
  window.addEventListener('unhandledrejection', ({ reason }) => tell(reason))
}
