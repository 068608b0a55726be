/** The names in one text, such as "Ana, Ben & Cy"; `fallback` if there are none. */
export function teamLabel(names: readonly (string | undefined)[], fallback: string): string {
  const known = names.flatMap((name) => name?.trim() || [])
  const last = known.pop()
  if (last === undefined) return fallback
  return known.length ? `${known.join(', ')} & ${last}` : last
}

/** "ANA · OPPONENT": a side's name and its label, or the label alone if both are the same. */
export function sideHeading(name: string, label: string): string {
  const shown = name.trim().toUpperCase()
  return !shown || shown === label ? label : `${shown} · ${label}`
}
