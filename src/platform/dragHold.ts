/**
 * Keeps the page from scrolling under a finger that drags. Only browsers need this: on phones, a page turns off its own
 * scrolling.
 */
export const preventScrollWhile = (_view: unknown, _dragging: () => boolean): (() => void) => releaseNothing

const releaseNothing = () => {}
