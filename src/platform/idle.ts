const idle: (run: () => void) => unknown = globalThis.requestIdleCallback ?? ((run) => setTimeout(run, 1000))

/** Runs something once the player waits for nothing else. */
export function whenIdle(run: () => void): void {
  idle(run)
}
