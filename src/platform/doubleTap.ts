let changed = false

/** A page or a layer has come or gone, so that another thing lies under the finger. */
export function pageChanged(): void {
  changed = true
}

/** Whether a tap would hit what only the tap before it brought there; `second`: it follows that one at once. */
export function hitsWhatAppeared(second: boolean): boolean {
  if (second && changed) return true
  changed = false
  return false
}
