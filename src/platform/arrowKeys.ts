/** Lets arrow keys move what a finger can drag; only browsers need this. */
export const arrowKeys = (_move: (right: number, up: number) => void) => ({})
