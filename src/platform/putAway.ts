/** Only a browser takes long to clear a window away. */
export const putAway = (_content: unknown): (() => void) | undefined => undefined
