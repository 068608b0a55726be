/** In browsers, this hides a modal at once, since removing it takes long. Elsewhere, it does nothing. */
export const putAway = (_content: unknown): (() => void) | undefined => undefined
