/**
 * Keeps the page still under a finger that drags. Only browsers need this: on phones, a page turns its own scrolling
 * off.
 */
export const preventScrollWhile = (_view: unknown, _dragging: () => boolean): (() => void) => releaseNothing

const releaseNothing = () => {}
