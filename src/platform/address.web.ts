/** Changes the address that the app was opened at, before the router reads it. */
export function rewriteAddress(change: (path: string) => string): void {
  const { pathname, search, hash } = window.location
  const opened = pathname + search + hash
  const path = change(opened)
  if (path !== opened) window.history.replaceState(null, '', path)
}
