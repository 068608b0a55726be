/** Runs `next` after pages have been dismissed. */
export const afterDismissal = (next: () => void): void => next()
