/** For what a finger drags; only a browser has a keyboard for it. */
export const arrowKeys = (_move: (right: number, up: number) => void) => ({})
