/** Does nothing here: phones keep what the app stores. */
export function requestPersistentStorage(): void {}
