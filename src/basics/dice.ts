/** One roll of a six-sided die. */
export const rollD6 = (random: () => number = Math.random): number => Math.floor(random() * 6) + 1
