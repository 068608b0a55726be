/** A phone's app keeps what it stores. */
export function keepStored(): void {}
