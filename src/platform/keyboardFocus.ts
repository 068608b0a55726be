/** Keeps the keyboard's focus inside a layer; only a browser needs telling. */
export const holdFocus = (_layer: unknown): (() => void) => releaseNothing

const releaseNothing = () => {}

/** The returned function brings the focus back to where it is now, or to what follows that, once it is lost. */
export const keepPlace = (): (() => void) => releaseNothing

/** For the field that is typed in first, where a browser brings up the keyboard only within the tap. */
export const focusWithinTap = (_field: unknown): (() => void) => releaseNothing

/** Leads the keyboard from a row into the pane that it opened beside its list, and from the pane's ends back. */
export const visitPane = (_pane: unknown): (() => void) => releaseNothing

/** Has the keyboard go on from a place that can't be pressed itself; a screen reader says what begins there. */
export const goOnFrom = (_place: unknown): void => {}

/** No text is too small to be typed here. */
export const smallestTyped = 0

/** For what shows in another way that it has the focus. */
export const noFocusRing = {}

/** Has the keyboard walk through the rows of a list from top to bottom, in whatever order they were drawn. */
export const reachInOrder = (_row: unknown): (() => void) => releaseNothing

/** Dragging a page puts the keyboard away. */
export const dismissKeyboard = 'on-drag'
