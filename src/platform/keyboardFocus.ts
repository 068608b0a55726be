/** Keeps the keyboard's focus inside a layer; only a browser needs telling. */
export const holdFocus = (_layer: unknown): (() => void) => releaseNothing

const releaseNothing = () => {}

/** For what shows in another way that it has the focus. */
export const noFocusRing = {}
