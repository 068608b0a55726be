/** How much of a list's name a player can type. */
export const LIST_NAME_MAX = 60

/** The name for a copy of `name` that none of the `taken` names equals. */
export function copyName(name: string, taken: readonly string[]): string {
  const first = `${name} (copy)`
  if (!taken.includes(first)) return first
  let number = 2
  while (taken.includes(`${name} (copy ${number})`)) number++
  return `${name} (copy ${number})`
}
