/** Runs what follows the dismissal of pages. */
export const afterDismissal = (next: () => void): void => next()
