/** Addresses of scripts that browser extensions run in the page. Safari masks these. */
const EXTENSION = /extension:\/\/|webkit-masked-url:/

/** How many errors to remember as reported: as many as the crash log holds. */
const MOST_REMEMBERED = 6

/** Whether the error comes from an extension, judging by the first address in its stack trace. */
function isForeign(error: unknown): boolean {
  const trace = String((error as Partial<Error>).stack).split('\n')
  return EXTENSION.test(trace.find((line) => line.includes('://')) ?? '')
}

/**
 * Reports uncaught errors and rejected promises. Events without an error object are ignored: they are the browser's
 * "ResizeObserver loop" messages and errors in other sites' scripts.
 */
export function onUncaught(listener: (error: unknown, isFatal?: boolean) => void): void {
  let told: string[] = []
  const tell = (error: unknown) => {
    if (!error || isForeign(error)) return
    // Report each error only once, even if a timer keeps throwing it.
    const { message = error, stack } = error as Partial<Error>
    const text = `${message} ${stack}`
    if (told.includes(text)) return
    told = [text, ...told].slice(0, MOST_REMEMBERED)
    listener(error)
  }
  window.addEventListener('error', ({ error }) => tell(error))
  window.addEventListener('unhandledrejection', ({ reason }) => tell(reason))
}
