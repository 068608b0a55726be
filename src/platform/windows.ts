/** Does nothing here: on a phone the app has one window. */
export function tellOtherWindows(_message: unknown, _isUrgent = false): void {}

/**
 * Makes the names of temporary files unique for each browser window. Empty on phones, where the app has only one
 * window.
 */
export const windowName = ''

export const onOtherWindow =
  (_listener: (message: unknown) => void): (() => void) =>
  () => {}
