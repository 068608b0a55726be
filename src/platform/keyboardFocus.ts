/** Keeps the keyboard focus inside a layer; only browsers need this. */
export const trapFocus = (_layer: unknown): (() => void) => releaseNothing

const releaseNothing = () => {}

/** Returns a function that restores the focus, once it is lost, to where it is now or to whatever followed that. */
export const saveFocus = (): (() => void) => releaseNothing

/** Focuses the field that is typed in first, for browsers that open the keyboard only during the tap. */
export const focusWithinTap = (_field: unknown): (() => void) => releaseNothing

/**
 * Moves the focus from a row into the pane that it opened beside the list, and back to the row when the Tab key leaves
 * the pane.
 */
export const moveFocusIntoPane = (_pane: unknown): (() => void) => releaseNothing

/**
 * Moves the keyboard focus to an element that can't be pressed, so that Tab continues from there; a screen reader
 * announces it.
 */
export const moveFocusTo = (_place: unknown): void => {}

/** The smallest text size for text fields: here any size will do. */
export const minInputFontSize = 0

/** Style for whatever shows its focus in another way. */
export const noFocusRing = {}

/** Makes the keyboard go through a list's rows from top to bottom, in whatever order they were rendered. */
export const tabInVisualOrder = (_row: unknown): (() => void) => releaseNothing

/** Dragging a page closes the keyboard. */
export const dismissKeyboard = 'on-drag'
