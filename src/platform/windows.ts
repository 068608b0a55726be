/** Does nothing here: on a phone the app has one window. */
export function tellOtherWindows(_message: unknown, _isUrgent = false): void {}

/** Distinguishes this window's files from those of other windows. */
export const windowName = ''

export const onOtherWindow =
  (_listener: (message: unknown) => void): (() => void) =>
  () => {}
