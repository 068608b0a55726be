/** Does nothing here: only browsers are slow to remove a window. */
export const putAway = (_content: unknown): (() => void) | undefined => undefined
