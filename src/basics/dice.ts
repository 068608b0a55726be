/** One roll of a six-sided die. */
export const rollD6 = (random: () => number = Math.random): number => Math.floor(random() * 6) + 1

/** The roll needed to wound, in games where it depends on Strength and Toughness alone. */
export function woundThreshold(strength: number, toughness: number): number {
  if (strength >= 2 * toughness) return 2
  if (strength > toughness) return 3
  if (strength === toughness) return 4
  return 2 * strength <= toughness ? 6 : 5
}
