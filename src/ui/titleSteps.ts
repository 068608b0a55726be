// The steps in which the title of a slim banner shrinks and wraps until it fits.

export interface TitleFitStep {
  scale: number
  lines: number
  /** The title takes the overline's room as well. */
  dropsOverline: boolean
}

export const TITLE_STEPS: readonly TitleFitStep[] = [
  { scale: 1, lines: 1, dropsOverline: false },
  { scale: 0.9, lines: 1, dropsOverline: false },
  { scale: 0.8, lines: 1, dropsOverline: false },
  { scale: 0.7, lines: 2, dropsOverline: false },
  { scale: 0.6, lines: 2, dropsOverline: false },
  { scale: 0.6, lines: 3, dropsOverline: true },
]

export const TITLE_SCALES: readonly number[] = [...new Set(TITLE_STEPS.map((step) => step.scale))]

/**
 * Index of the first of `TITLE_STEPS` at which the title fits, or undefined while it is still being measured.
 * `lineCounts`: how many lines the title needs at each of `TITLE_SCALES`.
 */
export function settleStep(
  lineCounts: readonly (number | undefined)[],
  twoLinesAllowed: boolean,
  waitedLongEnough: boolean,
): number | undefined {
  for (const [index, step] of TITLE_STEPS.entries()) {
    const count = lineCounts[TITLE_SCALES.indexOf(step.scale)]
    if (count === undefined) return waitedLongEnough ? index : undefined
    if (count <= (twoLinesAllowed ? step.lines : 1)) return index
  }
  return TITLE_STEPS.length - 1
}
