/** Formats a share as "25%". Half a percent is rounded up, even though 0.575 * 100 comes out a little below 57.5. */
export const percent = (share: number): string => `${Math.round(Number((share * 100).toFixed(6)))}%`
