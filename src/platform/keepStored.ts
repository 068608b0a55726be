/** Does nothing here: phones keep what the app stores. */
export function keepStored(): void {}
