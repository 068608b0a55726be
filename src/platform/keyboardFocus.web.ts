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

const rows = new Set<HTMLElement>()

/** The browser follows the document, where a reused row stands anywhere: they are put in order before it looks. */
export function reachInOrder(row: unknown): () => void {
  if (!(row instanceof HTMLElement)) return () => {}
  if (!rows.size) document.addEventListener('keydown', sortRows, true)
  rows.add(row)
  return () => {
    rows.delete(row)
    if (!rows.size) document.removeEventListener('keydown', sortRows, true)
  }
}

function sortRows({ key }: KeyboardEvent) {
  if (key !== 'Tab') return
  const placed = [...rows].map((row) => ({ row, top: row.getBoundingClientRect().top }))
  placed.sort((a, b) => a.top - b.top)
  // The row that has the focus would lose it by being moved, so the others are moved around it.
  const held = placed.findIndex(({ row }) => row.contains(document.activeElement))
  placed.forEach(({ row }, at) => {
    const list = row.parentElement
    if (at < held && list === placed[held]?.row.parentElement) list?.insertBefore(row, placed[held]!.row)
    else if (at !== held) list?.appendChild(row)
  })
}

/** A browser scrolls by itself to the field that is typed in, which would then lose the focus. */
export const dismissKeyboard = 'none'
