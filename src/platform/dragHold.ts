/** Keeps the page still under a finger that drags; only a browser needs telling, a page here turns its scrolling off. */
export const holdTouches = (_view: unknown, _dragging: () => boolean): (() => void) => releaseNothing

const releaseNothing = () => {}
