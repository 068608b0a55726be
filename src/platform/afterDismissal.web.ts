/**
 * The longest wait for the browser to report its step back: it may never do so, for example if there was no page to go
 * back to.
 */
const LONGEST_WAIT_MS = 300

/**
 * Runs `next` once the browser has gone back from the dismissed pages. A page opened earlier would get the wrong place
 * in the history.
 */
export function afterDismissal(next: () => void): void {
  const run = () => {
    clearTimeout(timer)
    window.removeEventListener('popstate', stepped)
    next()
  }
  const stepped = () => setTimeout(run)
  const timer = setTimeout(run, LONGEST_WAIT_MS)
  window.addEventListener('popstate', stepped)
}
