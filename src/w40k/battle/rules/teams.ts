/** "Ana, Ben & Cy" */
export function teamLabel(names: readonly (string | undefined)[], fallback: string): string {
  const known = names.flatMap((name) => name?.trim() || [])
  const last = known.pop()
  if (last === undefined) return fallback
  return known.length ? `${known.join(', ')} & ${last}` : last
}
