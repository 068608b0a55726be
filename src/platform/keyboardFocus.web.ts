const holders: HTMLElement[] = []

/**
 * Moves the keyboard's focus into the layer and keeps it there, until the returned function gives it back to
 * whatever had it. Of several layers the last one holds it.
 */
export function holdFocus(layer: unknown): () => void {
  if (!(layer instanceof HTMLElement)) return () => {}
  const before = document.activeElement
  if (!layer.contains(before)) layer.focus({ preventScroll: true })
  holders.push(layer)

  const keep = ({ target }: FocusEvent) => {
    if (holders.at(-1) !== layer || !(target instanceof Element) || layer.contains(target)) return
    const dialog = target.closest('[aria-modal="true"]')
    const inWindowAbove = dialog && !dialog.contains(layer)
    if (!inWindowAbove) layer.focus({ preventScroll: true })
  }
  document.addEventListener('focusin', keep)

  return () => {
    document.removeEventListener('focusin', keep)
    holders.splice(holders.indexOf(layer), 1)
    const now = document.activeElement
    if (before instanceof HTMLElement && (!now || now === document.body || layer.contains(now))) {
      before.focus({ preventScroll: true })
    }
  }
}

export const noFocusRing = { outlineStyle: 'none' }
