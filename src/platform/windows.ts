/** On a phone the app has one window. */
export function tellOtherWindows(_message: unknown): void {}

export const onOtherWindow =
  (_listener: (message: unknown) => void): (() => void) =>
  () => {}
