/** "25%"; half a percent counts as one, though 0.575 * 100 is a little less than 57.5. */
export const percent = (share: number): string => `${Math.round(Number((share * 100).toFixed(6)))}%`
