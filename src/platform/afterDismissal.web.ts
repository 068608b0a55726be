/** The browser may not tell of its step back, as when it had none to take. */
const LONGEST_WAIT_MS = 300

/** The browser's history steps back a moment after the pages are gone; a page opened before that takes a place in it. */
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
