/** The id of the wish list's section; all other ids are those of the collection's shelves. */
export const WISHLIST_SECTION = 'wishlist'

/** The present sections in the saved order; those missing from it come last. */
export function arrangeSections(present: readonly string[], saved: readonly string[]): string[] {
  const known = new Set(saved.filter((id) => present.includes(id)))
  return [...known, ...present.filter((id) => !known.has(id))]
}

/** Swaps the section with the one `step` places further on; does nothing past either end. */
export function moveSection(order: readonly string[], id: string, step: number): string[] {
  const moved = [...order]
  const from = order.indexOf(id)
  const other = order[from + step]
  if (from < 0 || other === undefined) return moved
  moved[from] = other
  moved[from + step] = id
  return moved
}

export function readSectionOrder(text: string | null): string[] {
  try {
    const stored: unknown = JSON.parse(text ?? '[]')
    return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : []
  } catch {
    return []
  }
}
