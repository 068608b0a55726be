/** Only browsers build ahead. */
export const LaidOut = (_: { of: string }) => null
