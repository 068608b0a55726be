/** Keeps the keyboard focus inside a layer; only browsers need this. */
export const trapFocus = (_layer: unknown): (() => void) => releaseNothing

const releaseNothing = () => {}

/**
 * Remembers which element has the keyboard focus; only browsers need this. If the focus is lost, the returned function
 * gives it back to that element, or to a nearby one if that element is gone.
 */
export const saveFocus = (): (() => void) => releaseNothing

/** Focuses a text field during the tap that shows it; only browsers need this. */
export const focusDuringTap = (_field: unknown): (() => void) => releaseNothing

/**
 * Moves the focus from a row into the pane that it opened beside the list, and back to the row when the Tab key leaves
 * the pane.
 */
export const moveFocusIntoPane = (_pane: unknown): (() => void) => releaseNothing

/**
 * In browsers, moves the keyboard focus to an element that can't be pressed, so that Tab continues from there and a
 * screen reader announces the element. Does nothing on phones.
 */
export const moveFocusTo = (_place: unknown): void => {}

/** The smallest font size for text fields. Phone apps need no minimum, unlike browsers on an iPhone. */
export const minInputFontSize = 0

/** Hides the focus ring of an element that shows its focus in another way. */
export const noFocusRing = {}

/** Makes the Tab key go through a list's rows from top to bottom; only browsers need this. */
export const tabInVisualOrder = (_row: unknown): (() => void) => releaseNothing

/** Dragging a page closes the keyboard. */
export const dismissKeyboard = 'on-drag'
